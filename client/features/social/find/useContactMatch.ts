import { computed, ref } from 'vue'
import { call } from '@/core/call'
import { canPickContacts, pickContacts } from '@/core/phone/contacts'
import { useUiStore } from '@/stores/ui'
import { addressesIn, canMakeDigests, contactDigests } from '@/utils/social/contactDigests'
import { useSocialAction } from '../useSocialAction'

/** Finds readers by the e-mail addresses of the reader's contacts, which never leave the device as they are. */
export function useContactMatch(matched: () => unknown) {
  const ui = useUiStore()
  /** Where there is no address book to choose from, addresses are pasted. */
  const pasting = ref(false)
  const text = ref('')
  const pasted = computed(() => addressesIn(text.value))

  const { busy, run: match } = useSocialAction(
    async (addresses: readonly string[]) =>
      call('POST /social/contacts', { body: { hashes: await contactDigests(addresses) } }),
    ({ matched: count }) => {
      ui.toast('social.g2.matched', 'info', { n: count })
      pasting.value = false
      text.value = ''
      return matched()
    },
  )

  async function link() {
    if (!canPickContacts()) {
      pasting.value = true
      return
    }
    const addresses = await pickContacts()
    if (addresses) await match(addresses)
  }

  return { canMatch: canMakeDigests(), pasting, text, pasted, busy, link, findPasted: () => match(pasted.value) }
}

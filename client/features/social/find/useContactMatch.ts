import { computed, ref } from 'vue'
import { call } from '@/core/call'
import { canPickContacts, pickContacts } from '@/core/phone/contacts'
import { useUiStore } from '@/stores/ui'
import { parseEmailAddresses, canHashContacts, hashContacts } from '@/utils/social/hashContacts'
import { useSocialAction } from '../useSocialAction'

/** Finds readers by the e-mail addresses of contacts. Only hashes of the addresses are sent. */
export function useContactMatch(matched: () => unknown) {
  const ui = useUiStore()
  /** Without access to an address book, the reader pastes addresses. */
  const isPasting = ref(false)
  const text = ref('')
  const pastedAddresses = computed(() => parseEmailAddresses(text.value))

  const { busy, run: match } = useSocialAction(
    async (addresses: readonly string[]) =>
      call('POST /social/contacts', { body: { hashes: await hashContacts(addresses) } }),
    ({ matched: count }) => {
      ui.toast('social.g2.matched', 'info', { n: count })
      isPasting.value = false
      text.value = ''
      return matched()
    },
  )

  async function link() {
    if (!canPickContacts()) {
      isPasting.value = true
      return
    }
    const addresses = await pickContacts()
    if (addresses) await match(addresses)
  }

  const matchPastedAddresses = () => match(pastedAddresses.value)
  return { canMatch: canHashContacts(), isPasting, text, pastedAddresses, busy, link, matchPastedAddresses }
}

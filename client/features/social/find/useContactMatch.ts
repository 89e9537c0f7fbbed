import { computed, ref } from 'vue'
import { call } from '@/core/call'
import { canPickContacts, pickContacts } from '@/core/phone/contacts'
import { useUiStore } from '@/stores/ui'
import { parseEmailAddresses, canHashContacts, hashContacts } from '@/utils/social/hashContacts'
import { useSocialAction } from '../useSocialAction'

/** Finds readers by the e-mail addresses of contacts. Only hashes of the addresses are sent. */
export function useContactMatch(onMatched: () => unknown) {
  const ui = useUiStore()
  const isPasting = ref(false)
  const emailText = ref('')
  const pastedAddresses = computed(() => parseEmailAddresses(emailText.value))

  const { busy, run: match } = useSocialAction(
    async (addresses: readonly string[]) =>
      call('POST /social/contacts', { body: { hashes: await hashContacts(addresses) } }),
    ({ matched: count }) => {
      ui.toast('social.g2.matched', 'info', { n: count })
      isPasting.value = false
      emailText.value = ''
      return onMatched()
    },
  )

  /** Uses the address book of the phone. Without access to one, the reader pastes addresses. */
  async function linkContacts() {
    if (!canPickContacts()) {
      isPasting.value = true
      return
    }
    const addresses = await pickContacts()
    if (addresses) await match(addresses)
  }

  const matchPastedAddresses = () => match(pastedAddresses.value)
  return {
    canMatch: canHashContacts(), isPasting, emailText, pastedAddresses, busy, linkContacts, matchPastedAddresses,
  }
}

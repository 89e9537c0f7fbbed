import { computed, type Ref } from 'vue'
import type { FindFriends } from '@contract/records'
import { shareLink } from '@/core/phone/sharing'
import { webLinkOrigin } from '@/core/platform'
import { useTranslate } from '@/i18n'
import { useUiStore } from '@/stores/ui'
import { copyText } from '@/utils/browser/copyText'

/** Link to the reader's profile, for inviting others. */
export function useInviteLink(found: Ref<FindFriends | null>) {
  const { t } = useTranslate()
  const ui = useUiStore()

  const url = computed(() =>
    found.value ? `${webLinkOrigin()}/v/${encodeURIComponent(found.value.inviteUsername)}` : '')
  /** Link as shown, without "https://". */
  const short = computed(() => url.value.replace(/^[a-z]+:\/\//, ''))

  async function copy() {
    try {
      await copyText(url.value)
      ui.toast('social.g2.copied', 'info')
    } catch {
      ui.toast('social.g2.copyFailed')
    }
  }

  async function share() {
    const link = { title: t('social.g2.shareTitle'), text: t('social.g2.shareText'), url: url.value }
    if (await shareLink(link) === 'unavailable') await copy()
  }

  return { url, short, copy, share }
}

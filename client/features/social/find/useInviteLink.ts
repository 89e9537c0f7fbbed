/*
 * Builds the profile link from the username and offers it for display, copying and sharing, where
 * copying is also the fallback for sharing.
 */
import { computed } from 'vue'
import { shareLink } from '@/core/phone/sharing'
import { webLinkOrigin } from '@/core/platform'
import { useTranslate } from '@/i18n'
import { useUiStore } from '@/stores/ui'
import { copyText } from '@/utils/browser/copyText'

/** Link to the reader's profile, for inviting others. */
export function useInviteLink(username: () => string | undefined) {
  const { t } = useTranslate()
  const ui = useUiStore()

  const url = computed(() => {
    const loadedUsername = username()
    // Empty until the username is known. Encoding keeps characters such as "/" or "?" in a name
    // from changing the path.
    return loadedUsername === undefined ? '' : `${webLinkOrigin()}/v/${encodeURIComponent(loadedUsername)}`
  })
  const urlWithoutProtocol = computed(() => url.value.replace(/^[a-z]+:\/\//, ''))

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
    const outcome = await shareLink(link)
    // Other outcomes end without a toast, and copy reports its own success or failure.
    if (outcome === 'unavailable') await copy()
  }

  return { urlWithoutProtocol, copy, share }
}

/*
 * Manages the link to the reader's public shelves: loading, switching on and off, renewing,
 * copying and sharing. The link record is the single source, from which `active` and `urls` are
 * computed. Both kinds of change run through one action, so they share its busy state and error
 * handling. Sharing falls back to copying, and failed copies are counted.
 */
import { computed, ref } from 'vue'
import { ApiError } from '@/core/api'
import { call } from '@/core/call'
import { shareLink } from '@/core/phone/sharing'
import { publicCaseUrls } from '@/core/shareLinks'
import { useTranslate, type MessageKey } from '@/i18n'
import { serverRecord } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'
import { copyText } from '@/utils/browser/copyText'

/** The share link of the reader's public shelves. */
export function usePublicCaseLink() {
  const ui = useUiStore()
  const { t } = useTranslate()
  /** Number of failed copies. After a failure, the address is shown, so that the reader can copy it manually. */
  const copyFailures = ref(0)

  const { value: link, failed, ...record } = serverRecord(() => call('GET /share-link'))
  // Null until the link has loaded, and also while it is inactive or has no token. `copy` and
  // `share` then stop early.
  const urls = computed(() => {
    const token = link.value?.active && link.value.token
    return token ? publicCaseUrls(token) : null
  })

  const load = () => record.load().catch(ui.apiError)

  const createNewLink = () => call('POST /share-link')
  const disableLink = () => call('DELETE /share-link')
  const { busy, run: changeLink } = useAction(async (sendChange: typeof createNewLink, successMessage?: MessageKey) => {
    const noOptimisticChange = {}
    await record.change(noOptimisticChange, sendChange)
    // Reached only if the change succeeded. Earlier copy failures concerned the previous state of
    // the link, so they no longer count.
    copyFailures.value = 0
    if (successMessage) ui.toast(successMessage, 'info')
  }, {
    // Returns true only for `nothing_public`, which gets its own message here.
    handleError(error) {
      const isNothingPublic = error instanceof ApiError && error.code === 'nothing_public'
      if (isNothingPublic) ui.toast('sharecase.link.nothingPublic', 'info')
      return isNothingPublic
    },
  })

  const active = computed({
    get: () => link.value?.active ?? false,
    // Setting this only starts a request. The getter keeps reading the link record, so a failed
    // request doesn't leave the assigned value behind.
    set: isActive => { void changeLink(isActive ? createNewLink : disableLink) },
  })
  const renew = () => changeLink(createNewLink, 'sharecase.link.renewed')

  async function copy() {
    if (!urls.value) return ui.toast('sharecase.link.noToken', 'info')
    try {
      await copyText(urls.value.url)
      ui.toast('sharecase.link.copied', 'info')
    } catch {
      // A count changes with each failure, so watchers also notice a second one in a row.
      copyFailures.value++
      ui.toast('social.g2.copyFailed')
    }
  }

  async function share() {
    if (!urls.value) return
    const title = t('sharecase.caseOf', { name: link.value?.firstName ?? '' })
    const outcome = await shareLink({ title, text: t('sharecase.link.shareText'), url: urls.value.url })
    if (outcome === 'unavailable') await copy()
  }

  return { link, failed, busy, active, urls, copyFailures, load, renew, copy, share }
}

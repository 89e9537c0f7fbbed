import { computed, ref, shallowRef } from 'vue'
import type { ShelfShareLink } from '@contract/records'
import { ApiError, apiRequest } from '@/core/api'
import { shareLink } from '@/core/phone/sharing'
import { publicCaseUrls } from '@/core/shareLinks'
import { useTranslate, type MessageKey } from '@/i18n'
import { useUiStore } from '@/stores/ui'

/** The link under which anybody can look at the reader's public shelves. */
export function usePublicCaseLink() {
  const ui = useUiStore()
  const { t } = useTranslate()

  const link = shallowRef<ShelfShareLink | null>(null)
  const failed = ref(false)
  const busy = ref(false)
  /** How often the clipboard has refused the address: then it must be there to be marked and copied by hand. */
  const refusals = ref(0)

  const urls = computed(() => link.value?.active && link.value.token ? publicCaseUrls(link.value.token) : null)

  async function load() {
    failed.value = false
    try {
      link.value = await apiRequest<ShelfShareLink>('/share-link')
    } catch (error) {
      failed.value = true
      ui.apiError(error)
    }
  }

  async function send(method: 'POST' | 'DELETE', done?: MessageKey) {
    if (busy.value) return
    busy.value = true
    try {
      link.value = await apiRequest<ShelfShareLink>('/share-link', { method })
      refusals.value = 0
      if (done) ui.toast(done, 'info')
    } catch (error) {
      if (error instanceof ApiError && error.code === 'nothing_public') ui.toast('sharecase.link.nothingPublic', 'info')
      else ui.apiError(error)
    } finally {
      busy.value = false
    }
  }

  const active = computed({
    get: () => link.value?.active ?? false,
    set: on => { void send(on ? 'POST' : 'DELETE') },
  })
  const renew = () => send('POST', 'sharecase.link.renewed')

  async function copy() {
    if (!urls.value) return ui.toast('sharecase.link.noToken', 'info')
    try {
      await navigator.clipboard.writeText(urls.value.url)
      ui.toast('sharecase.link.copied', 'info')
    } catch {
      refusals.value++
      ui.toast('social.g2.copyFailed')
    }
  }

  async function share() {
    if (!urls.value) return
    const title = t('sharecase.caseOf', { name: link.value?.firstName ?? '' })
    const outcome = await shareLink({ title, text: t('sharecase.link.shareText'), url: urls.value.url })
    if (outcome === 'unavailable') await copy()
  }

  return { link, failed, busy, active, urls, refusals, load, renew, copy, share }
}

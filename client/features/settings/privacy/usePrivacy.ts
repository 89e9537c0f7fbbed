import { ref } from 'vue'
import type { Visibility } from '@contract/keys'
import type { PrivacySettings } from '@contract/records'
import { usePublicCaseLink } from '@/components/share/usePublicCaseLink'
import { call } from '@/core/call'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { serverRecord } from '@/stores/serverRecord'
import { updateSettingsSummary } from '@/stores/settingsSummary'
import { useUiStore } from '@/stores/ui'

/** Privacy settings, and the link to the reader's public shelves. */
export function usePrivacy() {
  const ui = useUiStore()
  const privacy = serverRecord(() => call('GET /me/privacy').then(trackBookcaseVisibility))
  const shelves = serverRecord(() => call('GET /privacy/shelves'))
  const blocks = serverRecord(() => call('GET /me/blocks'))
  const link = usePublicCaseLink()
  const ready = ref(false)

  let knownVisibility: Visibility | undefined
  /**
   * Reloads the shelves and the public link if the visibility of the bookcase has changed, since they depend on it.
   * Every response is compared, because another device may have changed the visibility.
   */
  function trackBookcaseVisibility(settings: PrivacySettings) {
    const { shelvesVisibility } = settings
    updateSettingsSummary({ shelvesLevel: shelvesVisibility })
    const hasChanged = knownVisibility && knownVisibility !== shelvesVisibility
    if (hasChanged) reloadSharedShelves()
    knownVisibility = shelvesVisibility
    return settings
  }

  function reloadSharedShelves() {
    Promise.all([shelves.load(), link.load()]).catch(ui.apiError)
  }

  function load(handleError = ui.apiError) {
    return Promise.all([privacy.load(), blocks.load(), shelves.load(), link.load()])
      .then(() => { ready.value = true }, handleError)
  }
  async function retryFirstLoad() {
    if (!ready.value) await load(ui.reportErrorQuietly)
  }
  useAutoRefetch(retryFirstLoad)

  const change = (changes: Partial<PrivacySettings>) =>
    privacy.change(changes, () => call('PATCH /me/privacy', { body: changes }).then(trackBookcaseVisibility))
      .catch(ui.apiError)

  return { ready, privacy: privacy.value, shelves: shelves.value, blocks: blocks.value, link, load, change }
}

import { ref } from 'vue'
import type { PrivacySettings } from '@contract/records'
import { usePublicCaseLink } from '@/components/share/usePublicCaseLink'
import { call } from '@/core/call'
import { serverRecord } from '@/stores/serverRecord'
import { noteSettings } from '@/stores/settingsSummary'
import { useUiStore } from '@/stores/ui'

/** Who sees what of the reader, and the link to their public shelves. */
export function usePrivacy() {
  const ui = useUiStore()
  const privacy = serverRecord(() => call('GET /me/privacy'))
  const shelves = serverRecord(() => call('GET /privacy/shelves'))
  const blocks = serverRecord(() => call('GET /me/blocks'))
  const link = usePublicCaseLink()
  const ready = ref(false)

  function load() {
    return Promise.all([privacy.load(), blocks.load(), shelves.load(), link.load()])
      .then(() => { ready.value = true }, ui.apiError)
  }

  async function change(choice: Partial<PrivacySettings>) {
    const levelBefore = privacy.value.value?.shelvesVisibility
    try {
      let level = levelBefore
      await privacy.change(choice, async () => {
        const saved = await call('PATCH /me/privacy', { body: choice })
        noteSettings({ shelvesLevel: level = saved.shelvesVisibility })
        return saved
      })
      // Which shelves are public, and with them whether there can be a link, follows the bookcase. Its level may also
      // have been changed elsewhere: this answer is the first to tell.
      if (level !== levelBefore) await Promise.all([shelves.load(), link.load()])
    } catch (error) {
      ui.apiError(error)
    }
  }

  return { ready, privacy: privacy.value, shelves: shelves.value, blocks: blocks.value, link, load, change }
}

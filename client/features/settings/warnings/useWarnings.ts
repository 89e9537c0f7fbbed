/*
 * Holds the form state for content warnings: a loaded record, and a copy that the reader edits.
 * Data flows from the record through the watcher into the copy, and from the copy through `run` to
 * the server. Nothing can be toggled or saved until the first load has filled the copy.
 */
import { ref, watch } from 'vue'
import type { WarningTopic } from '@contract/keys'
import type { WarningPrefs } from '@contract/records'
import { call } from '@/core/call'
import { bookTextsChanged } from '@/stores/channel'
import { serverRecord } from '@/stores/serverRecord'
import { noteSettings } from '@/stores/settingsSummary'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'
import { mergeEdits } from '@/utils/keepInput'
import { useAfterSaving } from '../frame/useAfterSaving'

/** How the reader wants to be warned: nothing is kept before it is saved. */
export function useWarnings() {
  const ui = useUiStore()
  const { value: saved, load } = serverRecord(() => call('GET /me/warning-prefs'))
  const edited = ref<WarningPrefs | null>(null)
  watch(saved, (told, before) => {
    edited.value = told && (edited.value && before ? mergeEdits(edited.value, before, told) : { ...told })
  })
  load().catch(ui.apiError)

  /** What is chosen now comes after what was chosen before. */
  function toggle(topic: WarningTopic) {
    if (!edited.value) return
    const { avoidTopics } = edited.value
    // Builds a new array instead of changing the old one, because the copy made by the watcher is
    // shallow and shares its topic list with the saved record.
    edited.value.avoidTopics = avoidTopics.includes(topic)
      ? avoidTopics.filter(chosen => chosen !== topic)
      : [...avoidTopics, topic]
  }

  const { busy, run } = useAction(async (prefs: WarningPrefs) => {
    await call('PATCH /me/warning-prefs', { body: prefs })
    noteSettings({ warnDisplay: prefs.display, warnOnAdd: prefs.warnOnAdd, markInSearch: prefs.markInSearch })
    // Not awaited, so the action ends without waiting for whatever reacts to the event.
    void bookTextsChanged.trigger()
  }, { done: useAfterSaving() })

  const save = () => edited.value && run({ ...edited.value })

  return { edited, toggle, busy, save }
}

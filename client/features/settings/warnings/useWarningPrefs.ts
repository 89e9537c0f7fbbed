/*
 * Loads the content warning settings and keeps a separate editable copy, so that choices stay
 * local until `save` sends them. A watcher carries each change of the loaded record into that
 * copy, and `toggle` edits its topics. After the request, the settings summary and the listeners
 * for book texts are told.
 */
import { ref, watch } from 'vue'
import type { WarningTopic } from '@contract/keys'
import type { WarningPrefs } from '@contract/records'
import { call } from '@/core/call'
import { bookTextsChanged } from '@/stores/events'
import { serverRecord } from '@/stores/serverRecord'
import { updateSettingsSummary } from '@/stores/settingsSummary'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'
import { mergeEdits } from '@/utils/mergeEdits'
import { useAfterSaving } from '../frame/useAfterSaving'

/** Form for content warnings. Changes apply after saving. */
export function useWarningPrefs() {
  const ui = useUiStore()
  const { value: savedPrefs, load } = serverRecord(() => call('GET /me/warning-prefs'))
  const editedPrefs = ref<WarningPrefs | null>(null)
  watch(savedPrefs, (newPrefs, previousPrefs) => {
    const edits = editedPrefs.value
    // The first load has no previous record, so the form gets a plain copy. Later loads merge,
    // because a copy would discard unsaved edits.
    if (newPrefs && previousPrefs && edits) editedPrefs.value = mergeEdits(edits, previousPrefs, newPrefs)
    else editedPrefs.value = newPrefs && { ...newPrefs }
  })
  load().catch(ui.apiError)

  /** Newly chosen topics go to the end of the list. */
  function toggle(topic: WarningTopic) {
    if (!editedPrefs.value) return
    const { avoidTopics } = editedPrefs.value
    editedPrefs.value.avoidTopics = avoidTopics.includes(topic)
      ? avoidTopics.filter(avoidedTopic => avoidedTopic !== topic)
      : [...avoidTopics, topic]
  }

  const { busy, run: savePrefs } = useAction(async (prefs: WarningPrefs) => {
    await call('PATCH /me/warning-prefs', { body: prefs })
    updateSettingsSummary({ warnDisplay: prefs.display, warnOnAdd: prefs.warnOnAdd, markInSearch: prefs.markInSearch })
    void bookTextsChanged.trigger()
  }, { onSuccess: useAfterSaving() })

  // Sends a copy, so that toggling a topic during the request doesn't change what is being saved.
  const save = () => editedPrefs.value && savePrefs({ ...editedPrefs.value })

  return { editedPrefs, toggle, busy, save }
}

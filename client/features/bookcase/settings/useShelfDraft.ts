import { computed, onBeforeUnmount, ref } from 'vue'
import type { ShelfSettings } from '@contract/records'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'

const saveDelayMs = 300

/** Settings of the bookcase, saved automatically. Quick changes are sent together. */
export function useShelfDraft() {
  const shelf = useShelfStore()
  const ui = useUiStore()

  /** Unsaved choices. All other values come from the saved settings. */
  const unsavedChoices = ref<Partial<ShelfSettings>>({})
  const draft = computed<ShelfSettings>(() => ({ ...shelf.current, ...unsavedChoices.value }))
  let saveTimer: ReturnType<typeof setTimeout> | undefined

  function choose(choice: Partial<ShelfSettings>) {
    unsavedChoices.value = { ...unsavedChoices.value, ...choice }
    clearTimeout(saveTimer)
    saveTimer = setTimeout(save, saveDelayMs)
  }

  function save() {
    clearTimeout(saveTimer)
    const changes = changedSettings(unsavedChoices.value, shelf.settings)
    unsavedChoices.value = {}
    const hasChanges = Object.keys(changes).length > 0
    if (hasChanges) shelf.patchSettings(changes).catch(ui.apiError)
  }
  onBeforeUnmount(save)

  return { draft, choose }
}

/** Returns the choices that differ from the saved settings, or all if those haven't loaded. */
function changedSettings(choices: Partial<ShelfSettings>, saved: ShelfSettings | null): Partial<ShelfSettings> {
  const keys = Object.keys(choices) as (keyof ShelfSettings)[]
  const changedKeys = keys.filter(key => choices[key] !== saved?.[key])
  return Object.fromEntries(changedKeys.map(key => [key, choices[key]]))
}

import { computed, onBeforeUnmount, ref } from 'vue'
import type { ShelfSettings } from '@contract/records'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'

const savingDelay = 300

/** Settings of the bookcase, saved automatically. Quick changes are sent together. */
export function useShelfDraft() {
  const shelf = useShelfStore()
  const ui = useUiStore()

  /** Unsaved choices. All other values come from the saved settings. */
  const choices = ref<Partial<ShelfSettings>>({})
  const draft = computed<ShelfSettings>(() => ({ ...shelf.current, ...choices.value }))
  let timer: ReturnType<typeof setTimeout> | undefined

  function choose(change: Partial<ShelfSettings>) {
    choices.value = { ...choices.value, ...change }
    clearTimeout(timer)
    timer = setTimeout(save, savingDelay)
  }

  function save() {
    clearTimeout(timer)
    const changes = differences(choices.value, shelf.settings)
    choices.value = {}
    if (Object.keys(changes).length) shelf.patchSettings(changes).catch(ui.apiError)
  }
  onBeforeUnmount(save)

  return { draft, choose }
}

/** Returns the choices that differ from the saved settings, or all if those haven't loaded. */
function differences(choices: Partial<ShelfSettings>, saved: ShelfSettings | null): Partial<ShelfSettings> {
  const keys = Object.keys(choices) as (keyof ShelfSettings)[]
  return Object.fromEntries(keys.filter(key => choices[key] !== saved?.[key]).map(key => [key, choices[key]]))
}

import { computed, onBeforeUnmount, ref } from 'vue'
import type { ShelfSettings } from '@contract/records'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'

const savingDelay = 300

/** How the bookcase is to be arranged. It saves itself; choices made quickly after one another go together. */
export function useShelfDraft() {
  const shelf = useShelfStore()
  const ui = useUiStore()

  /** What the reader has chosen since the last saving; all else follows the settings, whenever they come. */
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

/** Settings that aren't known yet may be any, so that every choice counts. */
function differences(choices: Partial<ShelfSettings>, saved: ShelfSettings | null): Partial<ShelfSettings> {
  const keys = Object.keys(choices) as (keyof ShelfSettings)[]
  return Object.fromEntries(keys.filter(key => choices[key] !== saved?.[key]).map(key => [key, choices[key]]))
}

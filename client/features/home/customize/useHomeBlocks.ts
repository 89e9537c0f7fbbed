import { computed, shallowRef, watch } from 'vue'
import type { UserSettings } from '@contract/records'
import { useDragReorder } from '@/components/composables/useDragReorder'
import { ApiError } from '@/core/api'
import { latestOnly } from '@/core/latest'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'
import { moveListItem } from '@/utils/lists'
import { defaultHomeBlocks, isDateBlockVisible, normalizeHomeBlocks, type Block } from '@/utils/reading/homeBlocks'

type SavedBlocks = NonNullable<UserSettings['homeBlocks']>

/** Changes the order and visibility of the blocks on the home screen. */
export function useHomeBlocks() {
  const auth = useAuthStore()
  const saveBlocks = useSaveBlocks()
  const savedBlocks = computed(() => auth.settings?.homeBlocks)
  const blocks = shallowRef<Block[]>([])
  /** The date isn't one of `blocks`, but it is saved with them. */
  const dateVisible = computed({
    get: () => isDateBlockVisible(savedBlocks.value),
    set: visible => { void save(blocks.value, visible) },
  })

  const drag = useDragReorder(() => blocks.value.length, move)
  // Don't update the list during a drag. Otherwise, the block could land in another position than the one shown.
  watch([savedBlocks, drag.dragIndex], ([, dragIndex]) => {
    if (dragIndex === null) blocks.value = normalizeHomeBlocks(savedBlocks.value)
  }, { immediate: true })

  /** Returns whether the blocks were saved. */
  function save(newBlocks: readonly Block[], showsDate = dateVisible.value): Promise<boolean> {
    blocks.value = newBlocks.map(block => ({ ...block }))
    return saveBlocks([...blocks.value, { key: 'date', visible: showsDate }])
  }

  function move(from: number, to: number) {
    void save(moveListItem(blocks.value, from, to))
  }

  const setVisible = (key: Block['key'], visible: boolean) =>
    save(blocks.value.map(block => block.key === key ? { key, visible } : block))

  const reset = () => save(defaultHomeBlocks, true)

  return { blocks, drag, move, setVisible, dateVisible, motion: useMotionSetting(), reset }
}

function useSaveBlocks() {
  const auth = useAuthStore()
  const ui = useUiStore()
  const startCall = latestOnly()

  function showError(error: unknown) {
    ui.apiError(error)
    return false
  }

  /** Saves the blocks on an older server, which rejects any list with the recap. */
  function saveWithoutRecap(blocks: SavedBlocks): Promise<boolean> {
    const homeBlocks = blocks.filter(({ key }) => key !== 'recap')
    return auth.patchSettings({ homeBlocks }).then(() => true, showError)
  }

  return async function saveBlocks(homeBlocks: SavedBlocks): Promise<boolean> {
    const isNewest = startCall()
    try {
      await auth.patchSettings({ homeBlocks })
      return true
    } catch (error) {
      const mayServerLackRecap = isRefused(error)
      if (!mayServerLackRecap) return showError(error)
      return isNewest() && saveWithoutRecap(homeBlocks)
    }
  }
}

function useMotionSetting() {
  const auth = useAuthStore()
  const ui = useUiStore()
  return computed({
    get: () => auth.settings?.motion !== false,
    set: motion => { auth.patchSettings({ motion }).catch(ui.apiError) },
  })
}

/** Whether the server has rejected the content of a request. */
const isRefused = (error: unknown) => error instanceof ApiError && error.status >= 400 && error.status < 500

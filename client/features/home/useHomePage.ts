import { computed, ref, watch } from 'vue'
import type { Day } from '@contract/records'
import { ignoreRefusal } from '@/core/faults'
import { useLiveStream } from '@/core/liveStream'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'
import { useSocialStore } from '@/stores/social'
import { useUiStore } from '@/stores/ui'
import { useScreenClass } from '@/utils/browser/screenClass'
import { dayKey } from '@/utils/dates/days'
import { normalizeHomeBlocks } from '@/utils/reading/homeBlocks'
import { shownBlocks } from './shownBlocks'
import { useDayTime } from './useDayTime'

export function useHomePage() {
  const library = useLibraryStore()
  const social = useSocialStore()
  const auth = useAuthStore()
  const ui = useUiStore()
  const screenClass = useScreenClass()

  /** Whether the home asked for on opening has arrived. */
  const loaded = ref(false)
  /** There is nothing to show, and the last attempt has failed. */
  const failed = ref(false)
  /** Of which day the page tells. */
  let day: Day | null = null

  async function loadHome(): Promise<boolean> {
    const today = dayKey()
    try {
      await library.loadHome(today)
      day = today
      failed.value = false
      return true
    } catch (fault) {
      failed.value = !library.home
      if (failed.value) ui.apiError(fault)
      else ui.refreshError(fault)
      return false
    }
  }

  /** Without an answer the reads with others stay away until the next one. */
  const loadReads = () => social.load().catch(ignoreRefusal)

  async function open() {
    const home = loadHome()
    void loadReads()
    loaded.value = await home
  }

  useLiveStream({ update: loadReads })

  // The page may lie open over midnight, and in a pocket for days, where there may be no connection.
  watch([useDayTime(), () => ui.online], () => {
    if (!ui.online || day === dayKey()) return
    void loadHome()
    void loadReads()
  })

  const visible = computed(() => normalizeHomeBlocks(auth.settings?.homeBlocks)
    .flatMap(({ key, visible }) => visible ? key : []))

  const blocks = computed(() => shownBlocks(visible.value, {
    roomForGoals: screenClass.value !== 'phone',
    missing: [social.homeBuddy ? [] : 'buddy' as const, social.homeReadAlong ? [] : 'readalong' as const].flat(),
  }))

  return { loaded, failed, visible, blocks, open, retry: loadHome }
}

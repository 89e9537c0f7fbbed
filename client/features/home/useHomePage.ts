import { computed, inject, ref, shallowRef, type Ref } from 'vue'
import type { HomeData } from '@contract/records'
import { useLiveStream } from '@/core/liveStream'
import { ignoreApiError } from '@/core/logErrors'
import { useAuthStore } from '@/stores/auth'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { useSocialStore } from '@/stores/social'
import { useUiStore } from '@/stores/ui'
import { useScreenClass } from '@/utils/browser/screenClass'
import { dayKey } from '@/utils/dates/days'
import { useCurrentTime } from '@/utils/dates/useCurrentTime'
import { normalizeHomeBlocks } from '@/utils/reading/homeBlocks'
import { rollOverHome } from '@/utils/reading/today'
import { shownBlocks, type ShownBlock } from './shownBlocks'

export function useHomePage() {
  const library = useLibraryStore()
  const { failed, loadHome } = useLoadHome()
  const { sharedReadsLoaded, loadSharedReads } = useSharedReads()
  const ui = useUiStore()

  const now = useCurrentTime()
  const home = computed(() => library.home && rollOverHome(library.home, dayKey(now.value)))

  /** Badges that were new when the page was opened. Badges earned later on another device are announced only there. */
  const newBadges = shallowRef<HomeData['badges'] | null>(null)

  async function loadPage() {
    const homeRequest = loadHome()
    void loadSharedReads()
    const hasLoadedHome = await homeRequest
    if (hasLoadedHome) newBadges.value = library.home?.badges ?? null
  }

  const isComplete = computed(() => home.value !== null && sharedReadsLoaded.value)
  const mayContentGrow = useMayContentGrow(isComplete)
  /** Whether the panel has a fixed height, so that it doesn't jump when more content loads. */
  const reservesFullHeight = computed(() => !failed.value && mayContentGrow.value)

  useLiveStream({ update: loadSharedReads })

  useAutoRefetch(() => {
    void loadHome(ui.reportErrorQuietly)
    void loadSharedReads()
  })

  const retry = () => loadHome()
  return { home, newBadges, failed, sharedReadsLoaded, reservesFullHeight, ...useVisibleBlocks(), loadPage, retry }
}

function useLoadHome() {
  const library = useLibraryStore()
  const ui = useUiStore()
  /** Whether there is nothing to show because the last load failed. */
  const failed = ref(false)

  async function loadHome(reportError = ui.apiError): Promise<boolean> {
    try {
      await library.loadHome()
      failed.value = false
      return true
    } catch (error) {
      const hasNothingToShow = !library.home
      failed.value = hasNothingToShow
      if (hasNothingToShow) reportError(error)
      else ui.reportErrorQuietly(error)
      return false
    }
  }

  return { failed, loadHome }
}

function useSharedReads() {
  const social = useSocialStore()
  /** Whether the first load of the shared reads has ended. */
  const sharedReadsLoaded = ref(social.overview !== null)
  /** If this fails, the shared reads stay hidden until the next load. */
  const loadSharedReads = () => social.load().catch(ignoreApiError).finally(() => { sharedReadsLoaded.value = true })
  return { sharedReadsLoaded, loadSharedReads }
}

/** Whether content is still loading, or was when the launch screen disappeared. */
function useMayContentGrow(isComplete: Readonly<Ref<boolean>>) {
  const wasIncompleteAtLaunch = ref(false)
  void inject<Promise<unknown>>('launch')?.then(() => { wasIncompleteAtLaunch.value = !isComplete.value })
  return computed(() => wasIncompleteAtLaunch.value || !isComplete.value)
}

/** The blocks that the reader has chosen to see, and those of them that have content. */
function useVisibleBlocks() {
  const social = useSocialStore()
  const auth = useAuthStore()
  const screenClass = useScreenClass()

  const chosenBlocks = computed(() => normalizeHomeBlocks(auth.settings?.homeBlocks)
    .flatMap(({ key, visible }) => visible ? key : []))

  const blocksOnPage = computed(() => {
    const emptyBlocks: ShownBlock[] = []
    if (!social.homeBuddy) emptyBlocks.push('buddy')
    if (!social.homeReadAlong) emptyBlocks.push('readalong')
    return shownBlocks(chosenBlocks.value, { hasRoomForGoals: screenClass.value !== 'phone', emptyBlocks })
  })

  return { chosenBlocks, blocksOnPage }
}

import { storeToRefs } from 'pinia'
import { computed, getCurrentScope, onMounted, ref, watch, type Ref } from 'vue'
import { useRouter } from 'vue-router'
import type { ChallengeSummary, Id } from '@contract/records'
import { useScreenFlags } from '@/components/composables/useScreenFlags'
import { useTranslate } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useChallengesStore } from '@/stores/challenges'
import { startableChallenges, type StartableChallenge } from '@/utils/challenges/startableChallenges'
import { dayKey } from '@/utils/dates/days'
import { seasonOfMonth } from '@/utils/dates/seasons'
import { challengePath } from '../frame/paths'
import { useChallenge, type ChallengeHandle } from '../frame/useChallenge'

const maxCollapsedRows = 3

/** State of the list of challenges, with the selected one beside it on wide screens. */
export function useChallengesPage() {
  const store = useChallengesStore()
  const { overview, failed } = storeToRefs(store)
  onMounted(store.load)
  useAutoRefetch(store.refresh)

  const season = computed(() => overview.value?.season.season ?? seasonOfMonth(dayKey()))
  const active = computed(() => overview.value?.active ?? [])
  const isExpanded = ref(false)
  const visibleActive = computed(() => isExpanded.value ? active.value : active.value.slice(0, maxCollapsedRows))
  const completedOrExpired = computed(() => overview.value?.completed ?? [])
  return {
    overview, failed, season, active, isExpanded, visibleActive, completedOrExpired,
    pastGroups: usePastGroups(completedOrExpired),
    ...useSelectedChallenge(active, completedOrExpired),
    ...useStartSheet(),
  }
}

type ChallengesRef = Readonly<Ref<ChallengeSummary[]>>

/** Returns completed challenges as one group, followed by those that expired unfinished, grouped by year. */
function usePastGroups(completedOrExpired: ChallengesRef) {
  const { t } = useTranslate()
  return computed(() => {
    const completed = completedOrExpired.value.filter(({ status }) => status === 'completed')
    const expired = completedOrExpired.value.filter(({ status }) => status !== 'completed')
    const years = [...new Set(expired.map(({ year }) => year))]
    const expiredByYear = years.map(year =>
      ({ title: String(year), challenges: expired.filter(challenge => challenge.year === year) }))
    return [{ title: t('challenges.completed'), challenges: completed }, ...expiredByYear]
  })
}

/** Loads the selected challenge, by default the first one, if there is room for it beside the list. */
function useSelectedChallenge(active: ChallengesRef, completedOrExpired: ChallengesRef) {
  const { wide } = useScreenFlags()

  const lastSelectedId = ref<Id | null>(null)
  const select = (id: Id) => { lastSelectedId.value = id }
  const selectedId = computed(() => {
    const lastSelected = [...active.value, ...completedOrExpired.value].find(({ id }) => id === lastSelectedId.value)
    const selected = lastSelected ?? active.value[0]
    return selected?.id ?? null
  })
  const isSplit = computed(() => wide.value && selectedId.value !== null)
  const idInSidePanel = computed(() => isSplit.value ? selectedId.value : null)
  const selectedChallenge = useChallenge(() => selectedId.value ?? '')
  watch(idInSidePanel, id => {
    if (!id) return
    // Keep the challenge selected when it is completed and moves to another place in the list.
    select(id)
    void selectedChallenge.load()
  }, { immediate: true })
  reloadListOnChange(selectedChallenge)
  return { select, selectedId, isSplit, selectedChallenge }
}

/** Reloads the list after progress, and if another device has replaced the challenge, so that it leaves the list. */
function reloadListOnChange({ detail: challenge }: ChallengeHandle) {
  const { load: reloadList } = useChallengesStore()
  watch(challenge, (current, previous) => {
    if (!current) return
    const hasProgressChanged = current.id === previous?.id
      && (current.percent !== previous.percent || current.lines !== previous.lines)
    const wasReplaced = current.status === 'archived'
    if (hasProgressChanged || wasReplaced) void reloadList()
  })
}

function useStartSheet() {
  const pageScope = getCurrentScope()
  const router = useRouter()
  const store = useChallengesStore()
  const { overview, starting } = storeToRefs(store)
  const isStartSheetOpen = ref(false)
  const startable = computed(() =>
    overview.value ? startableChallenges(overview.value.available, overview.value.active) : [])

  function closeAndOpen(path: string) {
    isStartSheetOpen.value = false
    return router.push(path)
  }

  /** Starts a challenge. Reading goals are set on the goals page instead. */
  async function start({ kind, template }: StartableChallenge) {
    if (starting.value) return
    const currentYear = dayKey().slice(0, 4)
    if (kind === 'count') return closeAndOpen(`/goals?year=${currentYear}`)
    const newId = await store.start(kind, template)
    const isPageOpen = pageScope?.active
    if (newId && isPageOpen) await closeAndOpen(challengePath(newId))
  }
  return { startable, starting, isStartSheetOpen, start }
}

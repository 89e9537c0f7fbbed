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
import { useChallenge } from '../frame/useChallenge'

const shownAtFirst = 3

/** State of the list of challenges, with the selected one beside it on wide screens. */
export function useChallengesPage() {
  const store = useChallengesStore()
  const { overview, failed } = storeToRefs(store)
  onMounted(store.load)
  useAutoRefetch(store.refresh)

  const season = computed(() => overview.value?.season.season ?? seasonOfMonth(dayKey()))
  const active = computed(() => overview.value?.active ?? [])
  const ended = computed(() => overview.value?.completed ?? [])
  return {
    overview, failed, season, active, ended,
    ...useExpandableList(active, ended), ...useSelectedChallenge(active, ended), ...useStartSheet(),
  }
}

type Challenges = Readonly<Ref<ChallengeSummary[]>>

/** Shows a few active challenges, or all challenges if the reader expands the list. */
function useExpandableList(active: Challenges, ended: Challenges) {
  const { t } = useTranslate()
  const isExpanded = ref(false)
  const visibleActive = computed(() => isExpanded.value ? active.value : active.value.slice(0, shownAtFirst))

  /** Completed challenges, followed by those that ended incomplete, grouped by year. */
  const endedGroups = computed(() => {
    const completed = ended.value.filter(({ status }) => status === 'completed')
    const incomplete = ended.value.filter(({ status }) => status !== 'completed')
    const years = [...new Set(incomplete.map(({ year }) => year))]
    const incompleteByYear = years.map(year =>
      ({ title: String(year), challenges: incomplete.filter(challenge => challenge.year === year) }))
    return [{ title: t('challenges.completed'), challenges: completed }, ...incompleteByYear]
  })
  return { isExpanded, visibleActive, endedGroups }
}

/** Loads the selected challenge, by default the first one, if there is room for it beside the list. */
function useSelectedChallenge(active: Challenges, ended: Challenges) {
  const store = useChallengesStore()
  const { wide } = useScreenFlags()

  const lastSelectedId = ref<Id | null>(null)
  const select = (id: Id) => { lastSelectedId.value = id }
  const selectedId = computed(() => {
    const lastSelected = [...active.value, ...ended.value].find(({ id }) => id === lastSelectedId.value)
    const selected = lastSelected ?? active.value[0]
    return selected?.id ?? null
  })
  const isSplit = computed(() => wide.value && selectedId.value !== null)
  const handle = useChallenge(() => selectedId.value ?? '')
  watch(() => isSplit.value && selectedId.value, openId => {
    if (!openId) return
    // Keep it selected when it is completed and moves in the list.
    select(openId)
    void handle.load()
  }, { immediate: true })

  watch(handle.detail, (current, previous) => {
    if (!current || current.id !== previous?.id) return
    const hasProgressed = current.percent !== previous.percent || current.lines !== previous.lines
    if (hasProgressed) void store.load()
  })
  return { select, selectedId, isSplit, ch: handle }
}

function useStartSheet() {
  const page = getCurrentScope()
  const router = useRouter()
  const store = useChallengesStore()
  const { overview, starting } = storeToRefs(store)
  const isStartSheetOpen = ref(false)
  const startable = computed(() =>
    overview.value ? startableChallenges(overview.value.available, overview.value.active) : [])

  function leaveFor(path: string) {
    isStartSheetOpen.value = false
    return router.push(path)
  }

  /** Starts a challenge. Reading goals are set on the page of goals instead. */
  async function start({ kind, template }: StartableChallenge) {
    if (starting.value) return
    if (kind === 'count') return leaveFor(`/goals?year=${dayKey().slice(0, 4)}`)
    const id = await store.start(kind, template)
    if (id && page?.active) await leaveFor(challengePath(id))
  }
  return { startable, starting, isStartSheetOpen, start }
}

import { storeToRefs } from 'pinia'
import { computed, getCurrentScope, onMounted, ref, watch } from 'vue'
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

/** The reader's challenges; where there is room, the chosen one is open beside them. */
export function useChallengesPage() {
  const { t } = useTranslate()
  const page = getCurrentScope()
  const store = useChallengesStore()
  const { overview, failed, starting } = storeToRefs(store)
  const router = useRouter()
  const { wide } = useScreenFlags()
  onMounted(store.load)
  useAutoRefetch(store.refresh)

  const season = computed(() => overview.value?.season.season ?? seasonOfMonth(dayKey()))
  const active = computed(() => overview.value?.active ?? [])
  const endedChallenges = computed(() => overview.value?.completed ?? [])
  const isExpanded = ref(false)
  const running = computed(() => isExpanded.value ? active.value : active.value.slice(0, shownAtFirst))
  /** The completed ones, and what the others came to, year by year. */
  const endedGroups = computed(() => {
    const isCompleted = ({ status }: ChallengeSummary) => status === 'completed'
    const ended = endedChallenges.value.filter(challenge => !isCompleted(challenge))
    const years = [...new Set(ended.map(({ year }) => year))]
    return [
      { title: t('challenges.completed'), challenges: endedChallenges.value.filter(isCompleted) },
      ...years.map(year => ({ title: String(year), challenges: ended.filter(challenge => challenge.year === year) })),
    ]
  })

  const picked = ref<Id | null>(null)
  const selected = computed(() => {
    const known = [...active.value, ...endedChallenges.value]
    return (known.find(({ id }) => id === picked.value) ?? active.value[0])?.id ?? null
  })
  const isSplit = computed(() => wide.value && selected.value !== null)
  const ch = useChallenge(() => selected.value ?? '')
  watch(() => isSplit.value && selected.value, id => {
    if (!id) return
    // It stays open when it is complete, and no longer the first of those that run.
    picked.value = id
    void ch.load()
  }, { immediate: true })

  // What the reader changes on the board beside the list shows in its row as well.
  watch(ch.detail, (now, before) => {
    if (!now || now.id !== before?.id) return
    if (now.percent !== before.percent || now.lines !== before.lines) void store.load()
  })

  const startable = computed(() =>
    overview.value ? startableChallenges(overview.value.available, overview.value.active) : [])
  const isStartSheetOpen = ref(false)

  /** A reading goal is set where all goals are, and becomes a challenge there. */
  async function start({ kind, template }: StartableChallenge) {
    if (starting.value) return
    let path: string | null = `/goals?year=${dayKey().slice(0, 4)}`
    if (kind !== 'count') {
      const id = await store.start(kind, template)
      path = id && challengePath(id)
    }
    if (!path || !page?.active) return
    isStartSheetOpen.value = false
    await router.push(path)
  }

  return {
    overview, failed, season, active, endedChallenges, running, endedGroups, isExpanded, picked, selected, isSplit, ch,
    startable, starting, isStartSheetOpen, start,
  }
}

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

/** State of the list of challenges, with the selected one beside it on wide screens. */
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
  /** Completed challenges, followed by those that ended incomplete, grouped by year. */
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
    // Remember it, so that it stays open when it is completed and moves in the list.
    picked.value = id
    void ch.load()
  }, { immediate: true })

  // Update the list when the open challenge changes.
  watch(ch.detail, (now, before) => {
    if (!now || now.id !== before?.id) return
    if (now.percent !== before.percent || now.lines !== before.lines) void store.load()
  })

  const startable = computed(() =>
    overview.value ? startableChallenges(overview.value.available, overview.value.active) : [])
  const isStartSheetOpen = ref(false)

  /** Starts a challenge. Reading goals are set on the page of goals instead. */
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

import { computed, ref, watch, type Ref } from 'vue'
import { useRouter } from 'vue-router'
import type { GoalPlan } from '@contract/records'
import { useGoBack } from '@/components/layout/useGoBack'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'
import { serverRecord } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'
import { dayKey } from '@/utils/dates/days'
import { mergeEdits } from '@/utils/mergeEdits'
import { dailyMinuteOptions, stepBooksGoal, stepPagesGoal } from '@/utils/reading/goals'

type Goals = Pick<GoalPlan, 'booksPerYear' | 'dailyMinutes' | 'pagesPerWeek'>

/** Returns the year in the address, or undefined if it is invalid. The server then chooses the year. */
export function yearFromQuery(text: unknown): number | undefined {
  const year = Number(text)
  return Number.isInteger(year) && year >= 2000 && year <= 2100 ? year : undefined
}

/** Loads and saves the yearly, weekly and daily goals. */
export function useGoals(year?: number) {
  const ui = useUiStore()

  /** Goals in the form. */
  const goals = ref<Goals>({ booksPerYear: null, dailyMinutes: 20, pagesPerWeek: null })
  /** Saved goals. */
  const { value: plan, failed, load: loadPlan } = serverRecord(() =>
    call('GET /goals/plan', { query: { year, today: dayKey() } }))
  watch(plan, (newPlan, previousPlan) => {
    if (!newPlan) return
    // When the plan is reloaded, keep the goals that the reader has changed.
    goals.value = previousPlan ? mergeEdits(goals.value, goalsOf(previousPlan), goalsOf(newPlan)) : goalsOf(newPlan)
  }, { flush: 'sync' }) // Update the form together with the plan.

  /** Daily goals to choose from, including the saved one. */
  const minuteChoices = computed(() => {
    const savedMinutes = plan.value?.dailyMinutes ?? goals.value.dailyMinutes
    return [...new Set([...dailyMinuteOptions, savedMinutes])].sort((a, b) => a - b)
  })

  const load = () => loadPlan().catch(ui.apiError)
  const stepBooks = (step: number) => { goals.value.booksPerYear = stepBooksGoal(goals.value.booksPerYear, step) }
  const stepPages = (step: number) => { goals.value.pagesPerWeek = stepPagesGoal(goals.value.pagesPerWeek, step) }
  const { busy: saving, run: saveGoals } = useSaveGoals(goals)
  const save = () => { if (plan.value) void saveGoals(plan.value.year) }

  return { plan, failed, saving, goals, minuteChoices, load, stepBooks, stepPages, save }
}

function useSaveGoals(goals: Readonly<Ref<Goals>>) {
  const { history } = useRouter().options
  const goBack = useGoBack()
  const ui = useUiStore()
  const auth = useAuthStore()
  const library = useLibraryStore()

  return useAction(async (year: number) => {
    await call('PUT /goals/plan', { body: { year, ...goals.value, today: dayKey() } })
    ui.toast('challenges.goals.saved', 'info')
    // The daily goal also changes the settings and today's stamp.
    Promise.all([auth.refetch(), library.loadHome()]).catch(ignoreApiError)
  }, { onSuccess: () => goBack(history.state.back ? undefined : '/challenges') })
}

const goalsOf = ({ booksPerYear, dailyMinutes, pagesPerWeek }: Goals): Goals =>
  ({ booksPerYear, dailyMinutes, pagesPerWeek })

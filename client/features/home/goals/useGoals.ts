import { computed, getCurrentScope, ref } from 'vue'
import { useRouter } from 'vue-router'
import type { GoalPlan } from '@contract/records'
import { useWayBack } from '@/components/layout/useWayBack'
import { apiRequest } from '@/core/api'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { withQuery } from '@/utils/browser/query'
import { dayKey } from '@/utils/dates/days'
import { dailyMinuteOptions, stepBooksGoal, stepPagesGoal } from '@/utils/reading/goals'

type Goals = Pick<GoalPlan, 'booksPerYear' | 'dailyMinutes' | 'pagesPerWeek'>

/** The year that an address asks for; without a sound one the server chooses. */
export function askedYear(text: unknown): number | undefined {
  const year = Number(text)
  return Number.isInteger(year) && year >= 2000 && year <= 2100 ? year : undefined
}

/** What the reader wants to read in a year, in a week and on a day. */
export function useGoals(year?: number) {
  const page = getCurrentScope()
  const { history } = useRouter().options
  const leave = useWayBack()
  const ui = useUiStore()
  const auth = useAuthStore()
  const library = useLibraryStore()

  /** As the server knows it. */
  const plan = ref<GoalPlan | null>(null)
  const failed = ref(false)
  const saving = ref(false)
  /** As the reader has turned them. */
  const goals = ref<Goals>({ booksPerYear: null, dailyMinutes: 20, pagesPerWeek: null })

  /** A goal that isn't among the usual ones stays within reach. */
  const minuteChoices = computed(() =>
    [...new Set([...dailyMinuteOptions, plan.value?.dailyMinutes ?? goals.value.dailyMinutes])].sort((a, b) => a - b))

  async function load() {
    try {
      const answer = await apiRequest<GoalPlan>(withQuery('/goals/plan', { year, today: dayKey() }))
      const { booksPerYear, dailyMinutes, pagesPerWeek } = answer
      goals.value = { booksPerYear: booksPerYear ?? null, dailyMinutes, pagesPerWeek: pagesPerWeek ?? null }
      plan.value = answer
    } catch (error) {
      failed.value = true
      ui.apiError(error)
    }
  }

  const stepBooks = (step: number) => { goals.value.booksPerYear = stepBooksGoal(goals.value.booksPerYear, step) }
  const stepPages = (step: number) => { goals.value.pagesPerWeek = stepPagesGoal(goals.value.pagesPerWeek, step) }

  async function save() {
    if (!plan.value || saving.value) return
    saving.value = true
    try {
      const body = { year: plan.value.year, ...goals.value, today: dayKey() }
      await apiRequest('/goals/plan', { method: 'PUT', body })
      ui.toast('challenges.goals.saved', 'info')
      // The daily goal also stands in the settings, and decides over today's stamp.
      Promise.all([auth.load(true), library.loadHome()]).catch(() => {})
      if (page?.active) leave(history.state.back ? undefined : '/challenges')
    } catch (error) {
      ui.apiError(error)
    } finally {
      saving.value = false
    }
  }

  return { plan, failed, saving, goals, minuteChoices, load, stepBooks, stepPages, save }
}

import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { genres as genreKeys, type Genre } from '@contract/keys'
import type { UserSettings } from '@contract/records'
import { call } from '@/core/call'
import { useAuthStore } from '@/stores/auth'
import { readerChanged } from '@/stores/channel'
import { readStored, writeStored } from '@/utils/browser/storage'
import { dayKey } from '@/utils/dates/days'
import { clampBooksPerYear, goalYear, stepDailyMinutes } from '@/utils/reading/goals'

/** What a guest has answered so far. */
export interface OnboardingDraft {
  genres: Genre[]
  booksPerYear: number
  dailyMinutes: number
  reminderEnabled: boolean
  /** HH:MM */
  reminderTime: string
}

const storageKey = 'ruvo.onboarding'

export const usualReminderTime = '20:30'

/** Keeps the answers on the device until an account has them: a guest has no other place. */
export const useOnboardingStore = defineStore('onboarding', () => {
  const auth = useAuthStore()
  /** What no account has yet. */
  const kept = ref(readStored<Partial<OnboardingDraft>>(storageKey))
  /** The settings of an account hold all answers but this one. */
  const accountGoal = ref<number | null>(null)
  readerChanged.on(() => { accountGoal.value = null })

  const draft = computed(() =>
    soundDraft({ ...answersIn(auth.settings), booksPerYear: accountGoal.value, ...kept.value }))

  async function recallGoal() {
    if (!auth.signedIn || accountGoal.value) return
    const plan = await call('GET /goals/plan', { query: { year: goalYear(), today: dayKey() } })
    accountGoal.value ??= plan.booksPerYear
  }

  function update(answers: Partial<OnboardingDraft>) {
    // An account keeps what isn't changed: not all of it may be known here yet.
    keep({ ...auth.signedIn ? kept.value : draft.value, ...answers })
  }

  function keep(answers: Partial<OnboardingDraft> | null) {
    kept.value = answers
    writeStored(storageKey, answers)
  }

  const clear = () => keep(null)

  /** Gives the account what it doesn't have yet. */
  async function handIn() {
    const answers = kept.value
    if (!answers || !auth.signedIn) return
    const { genres, booksPerYear, dailyMinutes, reminderEnabled, reminderTime } = draft.value
    const saveGoal = async () => {
      if (!answers.booksPerYear) return
      await call('PUT /me/goals', { body: { year: goalYear(), booksPerYear, dailyMinutes } })
      accountGoal.value = booksPerYear
    }
    const saved = await Promise.allSettled([
      auth.patchSettings({ favouriteGenres: genres, reminderEnabled, reminderTime, dailyGoalMinutes: dailyMinutes }),
      saveGoal(),
    ])
    const failed = saved.find(result => result.status === 'rejected')
    if (failed) throw failed.reason
    // What has been changed meanwhile is still to come.
    if (kept.value === answers) clear()
  }

  /** Whoever has answered before keeps that: the answers on this device may be somebody else's. */
  function giveWay() {
    if (auth.settings?.onboarded || auth.settings?.favouriteGenres.length) clear()
  }

  return { draft, recallGoal, update, clear, handIn, giveWay }
})

const answersIn = (settings: UserSettings | null): Partial<OnboardingDraft> | null => settings && {
  genres: settings.favouriteGenres,
  dailyMinutes: settings.dailyGoalMinutes,
  reminderEnabled: settings.reminderEnabled,
  reminderTime: settings.reminderTime,
}

/** What is missing or spoilt in a stored draft takes its usual value, and the rest stays. */
function soundDraft(stored: unknown): OnboardingDraft {
  const { genres, booksPerYear, dailyMinutes, reminderEnabled, reminderTime }
    = Object(stored) as Partial<Record<keyof OnboardingDraft, unknown>>
  return {
    genres: Array.isArray(genres) ? genreKeys.filter(key => genres.includes(key)) : [],
    booksPerYear: isNumber(booksPerYear) ? clampBooksPerYear(booksPerYear) : 24,
    dailyMinutes: isNumber(dailyMinutes) ? stepDailyMinutes(Math.round(dailyMinutes / 5) * 5, 0) : 20,
    reminderEnabled: typeof reminderEnabled === 'boolean' ? reminderEnabled : true,
    reminderTime: isTime(reminderTime) ? reminderTime : usualReminderTime,
  }
}

const isNumber = (value: unknown): value is number => Number.isFinite(value)
const isTime = (value: unknown): value is string => typeof value === 'string' && /^([01]\d|2[0-3]):[0-5]\d$/.test(value)

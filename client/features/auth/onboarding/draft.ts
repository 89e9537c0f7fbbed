import { defineStore } from 'pinia'
import { ref } from 'vue'
import { genres as genreKeys, type Genre } from '@contract/keys'
import type { UserSettings } from '@contract/records'
import { call } from '@/core/call'
import { ignoreRefusal } from '@/core/faults'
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
  const draft = ref(soundDraft(readStored(storageKey) ?? answersIn(auth.settings)))
  if (auth.signedIn && !isKept()) recallGoal().catch(ignoreRefusal)
  // Nobody finds the answers of somebody who has signed out.
  readerChanged.on(() => { draft.value = soundDraft(readStored(storageKey)) })

  /** The settings hold all answers but this one. */
  async function recallGoal() {
    const { booksPerYear } = await call('GET /goals/plan', { query: { year: goalYear(), today: dayKey() } })
    if (booksPerYear && !isKept()) draft.value = { ...draft.value, booksPerYear: clampBooksPerYear(booksPerYear) }
  }

  function update(answers: Partial<OnboardingDraft>) {
    draft.value = { ...draft.value, ...answers }
    writeStored(storageKey, draft.value)
  }

  /** Gives the answers to the account. */
  async function handIn() {
    const answers = draft.value
    const { genres, booksPerYear, dailyMinutes, reminderEnabled, reminderTime } = answers
    const saved = await Promise.allSettled([
      auth.patchSettings({ favouriteGenres: genres, reminderEnabled, reminderTime, dailyGoalMinutes: dailyMinutes }),
      call('PUT /me/goals', { body: { year: goalYear(), booksPerYear, dailyMinutes } }),
    ])
    const failed = saved.find(result => result.status === 'rejected')
    if (failed) throw failed.reason
    // What has been changed meanwhile is still to come.
    if (draft.value === answers) forget()
  }

  return { draft, update, handIn, isKept, forget }
})

/** Whether the device holds answers that no account has yet. */
const isKept = () => readStored(storageKey) !== null

/** Only the device forgets them: whoever turns back to the steps still finds what they have answered. */
const forget = () => writeStored(storageKey, null)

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

import { defineStore } from 'pinia'
import { ref } from 'vue'
import { genres as genreKeys, type Genre } from '@contract/keys'
import { readStored, writeStored } from '@/utils/browser/storage'
import { clampBooksPerYear, stepDailyMinutes } from '@/utils/reading/goals'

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

/** Keeps the answers on the device until there is an account to give them to: a guest has no other place. */
export const useOnboardingStore = defineStore('onboarding', () => {
  const draft = ref(soundDraft(readStored(storageKey)))

  function update(answers: Partial<OnboardingDraft>) {
    draft.value = { ...draft.value, ...answers }
    writeStored(storageKey, draft.value)
  }

  function clear() {
    draft.value = soundDraft(null)
    writeStored(storageKey, null)
  }

  return { draft, update, clear }
})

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

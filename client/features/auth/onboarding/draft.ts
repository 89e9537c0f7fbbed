import { objectOmit } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { genres as genreKeys, type Genre } from '@contract/keys'
import type { Id, UserSettings } from '@contract/records'
import { call } from '@/core/call'
import { willBeRetried } from '@/core/outbox'
import { useAuthStore } from '@/stores/auth'
import { readerChanged } from '@/stores/events'
import { readStoredJson, writeStoredJson } from '@/utils/browser/storage'
import { dayKey } from '@/utils/dates/days'
import { clampBooksPerYear, goalYear, stepDailyMinutes } from '@/utils/reading/goals'

/** The answers of a guest, or of a reader who returns to the onboarding. */
export interface OnboardingDraft {
  genres: Genre[]
  booksPerYear: number
  dailyMinutes: number
  reminderEnabled: boolean
  /** HH:MM */
  reminderTime: string
}

/** Answers by name, from an account or the device. Some may be missing or invalid. */
type RawAnswers = Record<string, unknown>

interface StoredAnswers extends RawAnswers {
  /** The account to which the answers belong, once there is one. No other reader gets them. */
  readerId?: Id
  /** The account's values when the answers were sent. */
  before?: RawAnswers
}

const storageKey = 'ruvo.onboarding'
const settingNames = ['genres', 'dailyMinutes', 'reminderEnabled', 'reminderTime'] as const

export const defaultReminderTime = '20:30'
const defaultBooksPerYear = 24
const defaultDailyMinutes = 20

/** Stores the answers on the device until they are saved in an account. */
export const useOnboardingStore = defineStore('onboarding', () => {
  const auth = useAuthStore()
  const storedAnswers = shallowRef(readStoredJson<StoredAnswers>(storageKey))
  /** The stored answers, unless they belong to another reader. */
  const pendingAnswers = computed(() => {
    const readerId = storedAnswers.value?.readerId
    const isForAnotherReader = readerId !== undefined && readerId !== auth.me?.id
    return isForAnotherReader ? null : storedAnswers.value
  })
  /** Whether the reader has an account that lacks some of the answers. */
  const hasUnsentAnswers = computed(() => pendingAnswers.value?.readerId !== undefined)
  const pendingAnswerCount = computed(() =>
    Object.keys(objectOmit(pendingAnswers.value ?? {}, ['readerId', 'before'])).length)
  /** The books per year, the only answer that isn't part of the account's settings. */
  const accountGoal = ref<number | null>(null)
  let pendingRequest: Promise<void> | null = null
  readerChanged.on(() => {
    accountGoal.value = null
    pendingRequest = null
  })

  const accountAnswers = (): RawAnswers => ({ ...answersFromSettings(auth.settings), booksPerYear: accountGoal.value })
  const draft = computed(() => validDraft({ ...accountAnswers(), ...pendingAnswers.value }))

  async function loadGoal() {
    if (!auth.signedIn || accountGoal.value) return
    const plan = await call('GET /goals/plan', { query: { year: goalYear(), today: dayKey() } })
    accountGoal.value ??= plan.booksPerYear
  }

  function update(answers: Partial<OnboardingDraft>) {
    // An account keeps its other values, and some of them may not be loaded yet. So store only what the reader changes.
    const { before, ...otherAnswers }: StoredAnswers = { ...auth.signedIn ? pendingAnswers.value : draft.value }
    // Without a value in `before`, the new answer replaces whatever the account has.
    const beforeOthers = before && objectOmit(before, Object.keys(answers))
    store({ ...otherAnswers, ...answers, readerId: auth.me?.id, before: beforeOthers })
  }

  function store(answers: StoredAnswers | null) {
    storedAnswers.value = answers
    writeStoredJson(storageKey, answers)
  }

  /** Saves the pending answers in the reader's account. */
  const sendAnswers = () => pendingRequest ??= sendPendingAnswers().finally(() => { pendingRequest = null })

  async function sendPendingAnswers() {
    // Another window may have sent them already.
    storedAnswers.value = readStoredJson(storageKey)
    const wereSentBefore = Boolean(pendingAnswers.value?.before)
    if (wereSentBefore) await dropOutdatedAnswers()
    const readerId = auth.me?.id
    if (!pendingAnswers.value || !readerId) return

    const sentAnswers: StoredAnswers = { ...pendingAnswers.value, readerId, before: accountAnswers() }
    store(sentAnswers)
    const [settingsResult, goalResult] = await saveInAccount(sentAnswers, draft.value)
    keepAnswersIf((name, answer) => {
      const wasChangedMeanwhile = answer !== sentAnswers[name]
      const result = name === 'booksPerYear' ? goalResult : settingsResult
      return wasChangedMeanwhile || mustRetry(result)
    })
    const failure = [settingsResult, goalResult].find(result => result.status === 'rejected')
    if (failure) throw failure.reason
  }

  function saveInAccount(answers: StoredAnswers, validAnswers: OnboardingDraft) {
    const hasSettings = settingNames.some(name => name in answers)
    const hasGoal = 'booksPerYear' in answers
    return Promise.allSettled([hasSettings && saveSettings(validAnswers), hasGoal && saveGoal(validAnswers)])
  }

  const saveSettings = ({ genres, dailyMinutes, reminderEnabled, reminderTime }: OnboardingDraft) =>
    auth.patchSettings({ favouriteGenres: genres, reminderEnabled, reminderTime, dailyGoalMinutes: dailyMinutes })

  async function saveGoal({ booksPerYear, dailyMinutes }: OnboardingDraft) {
    await call('PUT /me/goals', { body: { year: goalYear(), booksPerYear, dailyMinutes } })
    accountGoal.value = booksPerYear
  }

  /** Drops answers whose value in the account has changed since they were sent, such as on another device. */
  async function dropOutdatedAnswers() {
    accountGoal.value = null
    await Promise.all([auth.refetch(), loadGoal()])
    const current = accountAnswers()
    const before = { ...current, ...pendingAnswers.value?.before }
    keepAnswersIf(name => String(current[name]) === String(before[name]))
  }

  function keepAnswersIf(mustKeep: (name: string, answer: unknown) => boolean) {
    // If the reader was signed out meanwhile, the answers stay stored until the next sign-in.
    if (!pendingAnswers.value) return
    const { readerId, before, ...answers } = pendingAnswers.value
    const keptAnswers = Object.entries(answers).filter(([name, answer]) => mustKeep(name, answer))
    store(keptAnswers.length ? { ...Object.fromEntries(keptAnswers), readerId, before } : null)
  }

  /** Discards a guest's answers if the account has its own: they may come from another person on this device. */
  function preferAccountAnswers() {
    // A guest may have answered in another tab since this one was opened.
    storedAnswers.value = readStoredJson(storageKey)
    const areFromGuest = pendingAnswers.value && !hasUnsentAnswers.value
    const hasAccountAnswers = auth.settings?.onboarded || auth.settings?.favouriteGenres.length
    if (areFromGuest && hasAccountAnswers) store(null)
  }

  return { draft, hasUnsentAnswers, pendingAnswerCount, loadGoal, update, sendAnswers, preferAccountAnswers }
})

const answersFromSettings = (settings: UserSettings | null): Partial<OnboardingDraft> | null => settings && {
  genres: settings.favouriteGenres,
  dailyMinutes: settings.dailyGoalMinutes,
  reminderEnabled: settings.reminderEnabled,
  reminderTime: settings.reminderTime,
}

/** Replaces missing and invalid answers with their defaults. */
function validDraft(answers: RawAnswers): OnboardingDraft {
  const { genres, booksPerYear, dailyMinutes, reminderEnabled, reminderTime } = answers
  return {
    genres: Array.isArray(genres) ? genreKeys.filter(key => genres.includes(key)) : [],
    booksPerYear: isNumber(booksPerYear) ? clampBooksPerYear(booksPerYear) : defaultBooksPerYear,
    dailyMinutes: isNumber(dailyMinutes) ? roundDailyMinutes(dailyMinutes) : defaultDailyMinutes,
    reminderEnabled: typeof reminderEnabled === 'boolean' ? reminderEnabled : true,
    reminderTime: isTime(reminderTime) ? reminderTime : defaultReminderTime,
  }
}

const mustRetry = (result: PromiseSettledResult<unknown>) => result.status === 'rejected' && willBeRetried(result.reason)

const roundDailyMinutes = (minutes: number) => stepDailyMinutes(Math.round(minutes / 5) * 5, 0)

const isNumber = (value: unknown): value is number => Number.isFinite(value)
const isTime = (value: unknown): value is string => typeof value === 'string' && /^([01]\d|2[0-3]):[0-5]\d$/.test(value)

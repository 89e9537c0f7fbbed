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

/** What a guest has answered so far. */
export interface OnboardingDraft {
  genres: Genre[]
  booksPerYear: number
  dailyMinutes: number
  reminderEnabled: boolean
  /** HH:MM */
  reminderTime: string
}

/** By their names, as an account or the device holds them: some may be missing or spoilt. */
type HeldAnswers = Record<string, unknown>

interface KeptAnswers extends HeldAnswers {
  /** Whose they are, once there is an account: nobody else gets them. */
  readerId?: Id
  /** What the account held when they were sent. */
  before?: HeldAnswers
}

const storageKey = 'ruvo.onboarding'
const settingNames = ['genres', 'dailyMinutes', 'reminderEnabled', 'reminderTime'] as const

export const defaultReminderTime = '20:30'

/** Keeps the answers on the device until an account has them: a guest has no other place. */
export const useOnboardingStore = defineStore('onboarding', () => {
  const auth = useAuthStore()
  const stored = shallowRef(readStoredJson<KeptAnswers>(storageKey))
  /** What no account has yet. */
  const kept = computed(() => [undefined, auth.me?.id].includes(stored.value?.readerId) ? stored.value : null)
  /** Whether there is an account that lacks them. */
  const hasUnsentAnswers = computed(() => kept.value?.readerId !== undefined)
  /** The settings of an account hold all answers but this one. */
  const accountGoal = ref<number | null>(null)
  let handing: Promise<void> | null = null
  readerChanged.on(() => {
    accountGoal.value = null
    handing = null
  })

  const held = (): HeldAnswers => ({ ...answersIn(auth.settings), booksPerYear: accountGoal.value })
  const draft = computed(() => soundDraft({ ...held(), ...kept.value }))

  async function loadGoal() {
    if (!auth.signedIn || accountGoal.value) return
    const plan = await call('GET /goals/plan', { query: { year: goalYear(), today: dayKey() } })
    accountGoal.value ??= plan.booksPerYear
  }

  function update(answers: Partial<OnboardingDraft>) {
    // An account keeps what isn't changed: not all of it may be known here yet.
    const { before, ...known }: KeptAnswers = { ...auth.signedIn ? kept.value : draft.value }
    // What is answered now is newer than whatever the account holds.
    keep({ ...known, ...answers, readerId: auth.me?.id, before: before && objectOmit(before, Object.keys(answers)) })
  }

  function keep(answers: KeptAnswers | null) {
    stored.value = answers
    writeStoredJson(storageKey, answers)
  }

  /** Gives the account what it doesn't have yet. */
  const sendAnswers = () => handing ??= sendKept().finally(() => { handing = null })

  async function sendKept() {
    // Another window may have done so.
    stored.value = readStoredJson(storageKey)
    if (kept.value?.before) await dropOutdated()
    const readerId = auth.me?.id
    if (!kept.value || !readerId) return
    const sent: KeptAnswers = { ...kept.value, readerId, before: held() }
    keep(sent)
    const { genres, booksPerYear, dailyMinutes, reminderEnabled, reminderTime } = draft.value
    const saveGoal = async () => {
      await call('PUT /me/goals', { body: { year: goalYear(), booksPerYear, dailyMinutes } })
      accountGoal.value = booksPerYear
    }
    const [settings, goal] = await Promise.allSettled([
      settingNames.some(name => name in sent) && auth.patchSettings({
        favouriteGenres: genres, reminderEnabled, reminderTime, dailyGoalMinutes: dailyMinutes,
      }),
      'booksPerYear' in sent && saveGoal(),
    ])
    // What got lost is still to come, and what has been changed meanwhile. What was refused would be so again.
    keepOnly(([name, answer]) => answer !== sent[name] || isLost(name === 'booksPerYear' ? goal : settings))
    const failed = [settings, goal].find(result => result.status === 'rejected')
    if (failed) throw failed.reason
  }

  /** What the account was given since they got lost, in the settings or on another device, is newer. */
  async function dropOutdated() {
    accountGoal.value = null
    await Promise.all([auth.load(true), loadGoal()])
    const now = held()
    const before = { ...now, ...kept.value?.before }
    keepOnly(([name]) => String(now[name]) === String(before[name]))
  }

  function keepOnly(isLeft: (answer: [name: string, value: unknown]) => boolean) {
    // The reader may have been signed out meanwhile: theirs wait here for them.
    if (!kept.value) return
    const { readerId, before, ...answers } = kept.value
    const left = Object.entries(answers).filter(isLeft)
    keep(left.length ? { ...Object.fromEntries(left), readerId, before } : null)
  }

  /** Whoever has answered before keeps that: the answers of a guest on this device may be somebody else's. */
  function discardGuestAnswers() {
    // A guest may have answered in another tab since this one was opened.
    stored.value = readStoredJson(storageKey)
    const isGuests = kept.value && !hasUnsentAnswers.value
    if (isGuests && (auth.settings?.onboarded || auth.settings?.favouriteGenres.length)) keep(null)
  }

  return { draft, hasUnsentAnswers, loadGoal, update, sendAnswers, discardGuestAnswers }
})

const answersIn = (settings: UserSettings | null): Partial<OnboardingDraft> | null => settings && {
  genres: settings.favouriteGenres,
  dailyMinutes: settings.dailyGoalMinutes,
  reminderEnabled: settings.reminderEnabled,
  reminderTime: settings.reminderTime,
}

/** What is missing or spoilt in a stored draft takes its usual value, and the rest stays. */
function soundDraft(held: HeldAnswers): OnboardingDraft {
  const { genres, booksPerYear, dailyMinutes, reminderEnabled, reminderTime } = held
  return {
    genres: Array.isArray(genres) ? genreKeys.filter(key => genres.includes(key)) : [],
    booksPerYear: isNumber(booksPerYear) ? clampBooksPerYear(booksPerYear) : 24,
    dailyMinutes: isNumber(dailyMinutes) ? stepDailyMinutes(Math.round(dailyMinutes / 5) * 5, 0) : 20,
    reminderEnabled: typeof reminderEnabled === 'boolean' ? reminderEnabled : true,
    reminderTime: isTime(reminderTime) ? reminderTime : defaultReminderTime,
  }
}

const isLost = (saved: PromiseSettledResult<unknown>) => saved.status === 'rejected' && willBeRetried(saved.reason)

const isNumber = (value: unknown): value is number => Number.isFinite(value)
const isTime = (value: unknown): value is string => typeof value === 'string' && /^([01]\d|2[0-3]):[0-5]\d$/.test(value)

import { genres as genreKeys, thresholds, type Genre } from '@contract/keys'

export const booksPerYearPresets = [12, 24, 40, 52] as const
export const dailyMinuteOptions = [10, 20, 30, 45] as const

/** Options for how much the reader must read for a day to count. */
export const streakThresholds = thresholds

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))

export const goalFraction = (value: number, goal?: number | null): number =>
  goal && goal > 0 ? clamp(value / goal, 0, 1) : 0

export interface GoalRing {
  value: number
  fraction: number
}

/** Compares today's minutes, the week's hours and the year's books with their goals. */
export function goalRings(
  minutesToday: number, dailyGoal: number, weekMinutes: readonly number[], booksRead: number, booksGoal: number | null,
): Record<'minutes' | 'hours' | 'books', GoalRing> {
  const minutesThisWeek = weekMinutes.reduce((sum, minutes) => sum + minutes, 0)
  return {
    minutes: { value: minutesToday, fraction: goalFraction(minutesToday, dailyGoal) },
    hours: { value: Math.round(minutesThisWeek / 60), fraction: goalFraction(minutesThisWeek, dailyGoal * 7) },
    books: { value: booksRead, fraction: goalFraction(booksRead, booksGoal) },
  }
}

/** Returns the next multiple of `step`. Past one end of the range, it continues at the other. */
export function stepWithWrap(value: number, direction: number, step: number, min: number, max: number): number {
  const next = direction > 0 ? Math.floor(value / step) * step + step : Math.ceil(value / step) * step - step
  if (next > max) return min
  return next < min ? Math.floor(max / step) * step : next
}

/** Raises or lowers a goal. Null means no goal: it lies below `min`, and the first step up from it leads to `first`. */
const stepGoal = (goal: number | null, change: number, limits: { min: number, first: number, max: number }) => {
  if (goal === null) return change > 0 ? limits.first : null
  return goal + change < limits.min ? null : Math.min(limits.max, goal + change)
}

export const stepBooksGoal = (books: number | null, step: number) =>
  stepGoal(books, step, { min: 1, first: 24, max: 1000 })
export const stepPagesGoal = (pages: number | null, step: number) =>
  stepGoal(pages, step * 25, { min: 25, first: 250, max: 100_000 })

/** Returns the year for which a new goal is set. In December, that is the next year. */
export const goalYear = (date = new Date()) => date.getFullYear() + (date.getMonth() === 11 ? 1 : 0)

export const clampBooksPerYear = (books: number) => clamp(Math.round(books), 1, 365)
export const stepDailyMinutes = (minutes: number, direction: number) => clamp(minutes + direction * 5, 5, 180)

/** Adds or removes a genre. The result has the order of the list of all genres. */
export function toggleGenre(selected: readonly string[], key: Genre): Genre[] {
  return genreKeys.filter(genre => genre === key ? !selected.includes(genre) : selected.includes(genre))
}

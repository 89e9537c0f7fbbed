import { fnv1a32 } from '@contract/colours'
import { daysInMonth, pad, weekdayOf } from '@contract/days'
import type { StampDesign, StampStyle } from '@contract/keys'
import type { Day, DayStamp, Month, StampMonth, TodayStatus } from '@contract/records'
import { seasonOfMonth } from '../dates/seasons'

/** Stamp styles whose design has a different name. */
export const stampKindAliases: Partial<Record<string, StampDesign>> = { roman: 'romance' }

/** Returns the design of a stamp. Without a kind, it is the design of the season, or `basis` if there is no date. */
export function stampKind(kind?: string | null, date?: Day | null): string {
  if (kind) return stampKindAliases[kind] ?? kind
  return date ? seasonOfMonth(date) : 'basis'
}

export const dayStampKind = ({ state, kind, date }: DayStamp): string =>
  state === 'freeze' ? 'freeze' : stampKind(kind, date)

/** Returns the design of the large stamp on a stamp card: the reader's style, or that of the season. */
export const cardStampKind = (style: StampStyle | undefined, month: Month): string =>
  stampKind(style === 'season' ? null : style, month)

/** Whether a day shows a stamp. Days off have one, too. */
export const hasStamp = ({ state }: DayStamp): boolean => state === 'stamp' || state === 'freeze'

/** Adds today's stamp to a stamp card if it was earned offline and the server doesn't know it yet. */
export function addTodaysStamp(today: TodayStatus, card: StampMonth): StampMonth {
  const { date, minutes, stamped, currentStreak } = today
  const isStampMissing = card.days.some(day => day.date === date && day.state !== 'stamp')
  if (!stamped || !isStampMissing) return card
  return {
    ...card,
    days: card.days.map(day => day.date === date ? { ...day, minutes, state: 'stamp' } : day),
    stampsInMonth: card.stampsInMonth + 1,
    currentStreak,
    longestStreak: Math.max(card.longestStreak, currentStreak),
  }
}

export interface StampPlacement {
  /** Rotation in degrees. */
  rotate: number
  dx: number
  dy: number
  /** Number that selects the noise variant. */
  seed: number
  opacity: number
}

const withoutNegativeZero = (number: number) => number === 0 ? 0 : number

/** Varies the position and rotation of a stamp slightly. A day always has the same values. */
export function stampJitter(date: Day): StampPlacement {
  const hash = fnv1a32(date)
  /** Returns a number between -limit and limit, with one decimal. The shifted hashes differ enough to look random. */
  const offsetFromHash = ({ shift, limit }: { shift: number, limit: number }) => {
    const tenBitMask = 1023
    const fraction = (hash >>> shift & tenBitMask) / tenBitMask
    const tenths = Math.round((fraction * 2 - 1) * limit * 10)
    return withoutNegativeZero(tenths / 10)
  }
  return {
    rotate: offsetFromHash({ shift: 3, limit: 15 }),
    dx: offsetFromHash({ shift: 6, limit: 1.5 }),
    dy: offsetFromHash({ shift: 9, limit: 1.8 }),
    seed: hash % 4,
    opacity: (80 + (hash >>> 5) % 13) / 100,
  }
}

/** Rotation of a stamp on home, in degrees. */
export function stampTilt(date: Day): number {
  let hash = 0
  for (const character of date) hash = (Math.imul(hash, 31) + character.charCodeAt(0)) >>> 0
  return (hash % 280 - 140) / 10
}

export interface MonthCell {
  /** Null for empty cells before the first day of the month, like `day`. */
  date: Day | null
  day: number | null
}

/** Returns the days of a month, after empty cells so that weeks start on Monday. */
export function stampMonthGrid(month: Month): MonthCell[] {
  const emptyCells = Array.from({ length: weekdayOf(`${month}-01`) }, () => ({ date: null, day: null }))
  const days = Array.from({ length: daysInMonth(month) }, (_, index) => index + 1)
  return [...emptyCells, ...days.map(day => ({ date: `${month}-${pad(day)}`, day }))]
}

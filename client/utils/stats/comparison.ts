import { isDay } from '@contract/days'
import type { Day } from '@contract/records'
import type { RouteQuery } from '../browser/query'

/** A year can be compared with the previous year, the TBR, a period or a friend. */
export const compareChoices = ['prev', 'tbr', 'period', 'friend'] as const
export type CompareChoice = typeof compareChoices[number]

/** Returns the two sides of a comparison from a query. */
export function comparisonFromQuery({ a, b }: RouteQuery): { a: string, b: string } | null {
  return typeof a === 'string' && typeof b === 'string' && a && b ? { a, b } : null
}

/** Returns the second side of a comparison as a query value, or null while the choice is incomplete. */
export function compareSpec(
  choice: string | null | undefined, year: number, { from, to }: { from: Day | '', to: Day | '' },
  friendUsername?: string,
): string | null {
  switch (choice) {
    case 'prev': return `year:${year - 1}`
    case 'tbr': return `tbr:${year}`
    case 'period': {
      const isValidPeriod = isDay(from) && isDay(to) && from <= to
      return isValidPeriod ? `period:${from}..${to}` : null
    }
    case 'friend': return friendUsername ? `friend:${friendUsername}` : null
    default: return null
  }
}

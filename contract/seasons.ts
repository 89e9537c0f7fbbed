import { addMonths, daysInMonth, pad } from './days'
import type { Season } from './keys'
import type { Day } from './records/values'

/** Accepts any text that begins with YYYY-MM. */
export function seasonOfMonth(month: string): Season {
  const monthNumber = Number(month.slice(5, 7))
  if (monthNumber === 12 || monthNumber <= 2) return 'winter'
  if (monthNumber <= 5) return 'spring'
  return monthNumber <= 8 ? 'summer' : 'autumn'
}

export interface SeasonSpan {
  season: Season
  /** Year of the first day, since winter lasts into the next year. */
  year: number
  start: Day
  end: Day
}

const firstMonths: Record<Season, number> = { winter: 12, spring: 3, summer: 6, autumn: 9 }

export function seasonSpan(season: Season, year: number): SeasonSpan {
  const firstMonth = `${pad(year, 4)}-${pad(firstMonths[season])}`
  const lastMonth = addMonths(firstMonth, 2)
  return { season, year, start: `${firstMonth}-01`, end: `${lastMonth}-${pad(daysInMonth(lastMonth))}` }
}

/** Returns the season of a day. */
export function seasonOf(day: Day): SeasonSpan {
  const season = seasonOfMonth(day)
  const year = Number(day.slice(0, 4))
  const beganLastYear = season === 'winter' && day.slice(5, 7) !== '12'
  return seasonSpan(season, beganLastYear ? year - 1 : year)
}

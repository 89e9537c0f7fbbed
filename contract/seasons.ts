import { addMonths, daysInMonth, pad } from './days'
import type { Season } from './keys'
import type { Day } from './records/values'

/** Accepts any text that begins with YYYY-MM. */
export function seasonOfMonth(month: string): Season {
  const number = Number(month.slice(5, 7))
  if (number === 12 || number <= 2) return 'winter'
  if (number <= 5) return 'spring'
  return number <= 8 ? 'summer' : 'autumn'
}

export interface SeasonSpan {
  season: Season
  /** Year of the first day, since winter lasts into the next year. */
  year: number
  start: Day
  end: Day
}

const firstMonth: Record<Season, number> = { winter: 12, spring: 3, summer: 6, autumn: 9 }

export function seasonSpan(season: Season, year: number): SeasonSpan {
  const first = `${pad(year, 4)}-${pad(firstMonth[season])}`
  const last = addMonths(first, 2)
  return { season, year, start: `${first}-01`, end: `${last}-${pad(daysInMonth(last))}` }
}

/** Returns the season of a day. */
export function seasonOf(day: Day): SeasonSpan {
  const season = seasonOfMonth(day)
  const year = Number(day.slice(0, 4))
  return seasonSpan(season, season === 'winter' && day.slice(5, 7) !== '12' ? year - 1 : year)
}

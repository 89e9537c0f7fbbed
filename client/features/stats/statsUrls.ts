import type { Month } from '@contract/records'
import { question } from '@/core/call'
import { dayKey } from '@/utils/dates/days'
import { statsFilterQuery, type StatsFilter } from '@/utils/stats/filter'

/** What the server is asked for statistics. */
export const statsUrls = {
  month: (month: Month, filter: StatsFilter) =>
    question('GET /stats/month', { query: { month, today: dayKey(), ...statsFilterQuery(filter) } }),
  year: (year: number, filter: StatsFilter) =>
    question('GET /stats/year', { query: { year, today: dayKey(), ...statsFilterQuery(filter) } }),
  all: (filter: StatsFilter) => question('GET /stats/all', { query: statsFilterQuery(filter) }),
  count: (filter: StatsFilter) => question('GET /stats/count', { query: statsFilterQuery(filter) }),
  compare: (a: string, b: string, filter: StatsFilter) =>
    question('GET /stats/compare', { query: { a, b, today: dayKey(), ...statsFilterQuery(filter) } }),
}

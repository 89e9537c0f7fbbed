/*
 * Builds the request paths for statistics, with the reader's filter spread into the query.
 */
import type { Month } from '@contract/records'
import { requestPath } from '@/core/call'
import { dayKey } from '@/utils/dates/days'
import { statsFilterQuery, type StatsFilter } from '@/utils/stats/filter'

export const statsUrls = {
  // A month, a year and a comparison also send `today`, so their paths change with the day. The
  // filter comes last, so an entry with the same name would replace one before it.
  month: (month: Month, filter: StatsFilter) =>
    requestPath('GET /stats/month', { query: { month, today: dayKey(), ...statsFilterQuery(filter) } }),
  year: (year: number, filter: StatsFilter) =>
    requestPath('GET /stats/year', { query: { year, today: dayKey(), ...statsFilterQuery(filter) } }),
  all: (filter: StatsFilter) => requestPath('GET /stats/all', { query: statsFilterQuery(filter) }),
  count: (filter: StatsFilter) => requestPath('GET /stats/count', { query: statsFilterQuery(filter) }),
  compare: (a: string, b: string, filter: StatsFilter) =>
    requestPath('GET /stats/compare', { query: { a, b, today: dayKey(), ...statsFilterQuery(filter) } }),
}

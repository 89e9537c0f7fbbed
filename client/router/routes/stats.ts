/*
 * Lists the statistics by month, year and all time, with pages to filter, compare and share them.
 * A comparison takes its periods from the query. If they are missing, the reader goes to the
 * choice of periods, and the filter is read from the old query and written to the new one, so it
 * isn't lost.
 */
import type { RouteLocationNormalized } from 'vue-router'
import { withQuery } from '@/utils/browser/query'
import { comparisonFromQuery } from '@/utils/stats/comparison'
import { parseStatsFilter, statsFilterQuery } from '@/utils/stats/filter'
import { page } from '../page'

/** Redirects to the choice of periods if the URL doesn't contain two to compare. */
const redirectWithoutComparison = ({ query }: RouteLocationNormalized) =>
  comparisonFromQuery(query) ? undefined : withQuery('/stats/pick', statsFilterQuery(parseStatsFilter(query)))

/**
 * `/stats/pick` has no middleware itself, so the redirect from `/stats/compare` can't repeat.
 */
export const statsRoutes = [
  page('/stats', () => import('@/features/stats/month/MonthPage.vue'), { layout: 'tabs' }),
  page('/stats/year', () => import('@/features/stats/year/YearPage.vue'), { layout: 'tabs' }),
  page('/stats/all', () => import('@/features/stats/allTime/AllTimePage.vue'), { layout: 'tabs' }),
  page('/stats/filter', () => import('@/features/stats/filter/FilterPage.vue')),
  page('/stats/pick', () => import('@/features/stats/pick/PickPage.vue')),
  page('/stats/compare', () => import('@/features/stats/compare/ComparePage.vue'), { middleware: [redirectWithoutComparison] }),
  page('/stats/share', () => import('@/features/stats/share/StatsSharePage.vue')),
]

/*
 * Lists the recaps of a year, a day and the top five books, with the pages to share them.
 */
import type { RouteLocationNormalized } from 'vue-router'
import { parseYearParam } from '@/utils/recaps/top5'
import { page } from '../page'

/**
 * Both top five routes use this one loader, so they open the same component.
 */
const top5 = () => import('@/features/recaps/top5/Top5Page.vue')
/** Redirects to the current year if the URL contains no valid one. */
const redirectInvalidYear = ({ params }: RouteLocationNormalized) =>
  parseYearParam(params.year) ? undefined : `/top5/${new Date().getFullYear()}`

/**
 * `/top5` has no `year` parameter, so the check gets undefined there. A redirect leads to
 * `/top5/:year()`, where the same check runs on the current year.
 */
export const recapsRoutes = [
  page('/wrapped/:year()', () => import('@/features/recaps/year/YearReviewPage.vue'), { darkTop: true, menu: false }),
  page('/top5', top5, { layout: 'tabs', middleware: [redirectInvalidYear] }),
  page('/top5/:year()', top5, { layout: 'tabs', middleware: [redirectInvalidYear] }),
  page('/top5/:year()/share', () => import('@/features/recaps/top5/Top5SharePage.vue'), { menu: false }),
  page('/recap/share', () => import('@/features/recaps/day/RecapSharePage.vue')),
  page('/recap/compare', () => import('@/features/recaps/compare/DayComparePage.vue')),
  page('/share/theme', () => import('@/features/recaps/theme/ShareThemePage.vue')),
]

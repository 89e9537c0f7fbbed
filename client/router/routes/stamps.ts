import type { RouteLocationNormalized } from 'vue-router'
import { isDay } from '@contract/days'
import { parseYearParam } from '@/utils/recaps/top5'
import { page } from '../page'

/** A day that no calendar has stands on no card. */
const realDay = ({ params }: RouteLocationNormalized) => isDay(String(params.date)) ? undefined : '/stamps'

const top5 = () => import('@/features/recaps/top5/Top5Page.vue')
/** Without a sound one, this year. */
const realYear = ({ params }: RouteLocationNormalized) =>
  parseYearParam(params.year) ? undefined : `/top5/${new Date().getFullYear()}`

export const stampsRoutes = [
  page('/stamps', () => import('@/features/stamps/card/StampsPage.vue'), { layout: 'tabs' }),
  page('/stamps/day/:date()', () => import('@/features/stamps/day/StampDayPage.vue'), {
    pageTurn: false, middleware: [realDay],
  }),
  page('/stamps/choose', () => import('@/features/stamps/choose/StampChoosePage.vue')),
  page('/stamps/share', () => import('@/features/stamps/share/StampSharePage.vue')),
  page('/wrapped/:year()', () => import('@/features/recaps/year/YearReviewPage.vue'), { darkTop: true, menu: false }),
  page('/top5', top5, { layout: 'tabs', middleware: [realYear] }),
  page('/top5/:year()', top5, { layout: 'tabs', middleware: [realYear] }),
  page('/top5/:year()/share', () => import('@/features/recaps/top5/Top5SharePage.vue'), { menu: false }),
  page('/recap/share', () => import('@/features/recaps/day/RecapSharePage.vue')),
  page('/recap/compare', () => import('@/features/recaps/compare/DayComparePage.vue')),
  page('/share/theme', () => import('@/features/recaps/theme/ShareThemePage.vue')),
]

import { beingBuilt, page } from '../page'

export const statsRoutes = [
  page('/stats', () => import('@/features/stats/month/MonthPage.vue'), { layout: 'tabs' }),
  page('/stats/year', () => import('@/features/stats/year/YearPage.vue'), { layout: 'tabs' }),
  page('/stats/all', () => import('@/features/stats/allTime/AllTimePage.vue'), { layout: 'tabs' }),
  page('/stats/filter', beingBuilt),
  page('/stats/pick', beingBuilt),
  page('/stats/compare', beingBuilt),
  page('/stats/share', beingBuilt),
]

/*
 * Lists the home page and the pages for its layout, goals and streak.
 */
import { page } from '../page'

/**
 * In `prefetch`, the word `id` merely fills the parameter, so that the path matches a route.
 */
export const homeRoutes = [
  page('/home', () => import('@/features/home/HomePage.vue'), {
    layout: 'tabs', darkTop: true, prefetch: ['/reading/id/progress', '/reading/id/session', '/reading/id/session-done'],
  }),
  page('/home/customize', () => import('@/features/home/customize/CustomizePage.vue')),
  page('/goals', () => import('@/features/goals/GoalsPage.vue')),
  page('/streak', () => import('@/features/streak/StreakPage.vue')),
]

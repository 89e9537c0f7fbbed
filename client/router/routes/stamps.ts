/*
 * Lists the pages of the stamp card, its days, and the choice and sharing of stamps.
 */
import type { RouteLocationNormalized } from 'vue-router'
import { isDay } from '@contract/days'
import { page } from '../page'

/** Redirects dates that don't exist to the stamp card. */
const redirectInvalidDay = ({ params }: RouteLocationNormalized) => isDay(String(params.date)) ? undefined : '/stamps'

/**
 * Only the day page checks its date. `/stamps` has no middleware, so the redirect ends there.
 */
export const stampsRoutes = [
  page('/stamps', () => import('@/features/stamps/card/StampsPage.vue'), { layout: 'tabs' }),
  page('/stamps/day/:date()', () => import('@/features/stamps/day/StampDayPage.vue'), {
    pageTurn: false, middleware: [redirectInvalidDay],
  }),
  page('/stamps/choose', () => import('@/features/stamps/choose/StampChoosePage.vue')),
  page('/stamps/share', () => import('@/features/stamps/share/StampSharePage.vue')),
]

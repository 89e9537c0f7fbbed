/*
 * Lists the discover pages, which all show the tab bar.
 */
import { page } from '../page'

/**
 * `bestsellers` also fits `:section()`, but the fixed path wins.
 */
export const discoverRoutes = [
  page('/discover', () => import('@/features/discover/page/DiscoverPage.vue'), { layout: 'tabs' }),
  page('/discover/:section()', () => import('@/features/discover/lists/SectionPage.vue'), { layout: 'tabs' }),
  page('/discover/bestsellers', () => import('@/features/discover/lists/BestsellersPage.vue'), { layout: 'tabs' }),
]

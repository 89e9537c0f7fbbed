import { beingBuilt, page } from '../page'

export const homeRoutes = [
  page('/home', () => import('@/features/home/HomePage.vue'), { layout: 'tabs', darkTop: true }),
  page('/home/customize', () => import('@/features/home/customize/CustomizePage.vue')),
  page('/goals', beingBuilt),
  page('/streak', beingBuilt),
]

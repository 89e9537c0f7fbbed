import { beingBuilt, page } from '../page'

export const statsRoutes = [
  page('/stats', beingBuilt, { layout: 'tabs' }),
  page('/stats/year', beingBuilt, { layout: 'tabs' }),
  page('/stats/all', beingBuilt, { layout: 'tabs' }),
  page('/stats/filter', beingBuilt),
  page('/stats/pick', beingBuilt),
  page('/stats/compare', beingBuilt),
  page('/stats/share', beingBuilt),
]

import type { RouteRecordRaw } from 'vue-router'
import { authRoutes } from './auth'
import { bookcaseRoutes } from './bookcase'
import { booksRoutes } from './books'
import { challengesRoutes } from './challenges'
import { discoverRoutes } from './discover'
import { homeRoutes } from './home'
import { readingRoutes } from './reading'
import { recapsRoutes } from './recaps'
import { settingsRoutes } from './settings'
import { socialRoutes } from './social'
import { stampsRoutes } from './stamps'
import { statsRoutes } from './stats'

/** Every page of the app. */
export const appRoutes: RouteRecordRaw[] = [
  ...homeRoutes,
  ...bookcaseRoutes,
  ...booksRoutes,
  ...socialRoutes,
  ...readingRoutes,
  ...statsRoutes,
  ...challengesRoutes,
  ...stampsRoutes,
  ...recapsRoutes,
  ...discoverRoutes,
  ...settingsRoutes,
  ...authRoutes,
  { name: 'season', path: '/season', redirect: '/home/customize' },
]

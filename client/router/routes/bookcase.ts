/*
 * Lists the pages of the bookcase, each loaded on first use.
 */
import { page } from '../page'

/**
 * Guests may open only `/k/:token()`. Being public, it would hide the side navigation from
 * everyone; `menu: true` brings it back for signed-in readers, while guests still see none.
 */
export const bookcaseRoutes = [
  page('/shelf', () => import('@/features/bookcase/page/BookcasePage.vue'), { layout: 'tabs' }),
  page('/shelf/list', () => import('@/features/bookcase/list/ShelfListPage.vue'), { layout: 'tabs' }),
  page('/shelf/edit', () => import('@/features/bookcase/settings/ShelfSettingsPage.vue')),
  page('/shelf/cases', () => import('@/features/bookcase/skins/SkinsPage.vue')),
  page('/shelf/theme', () => import('@/features/bookcase/skins/BookcaseThemePage.vue')),
  page('/shelf/share', () => import('@/features/bookcase/sharing/BookcaseSharePage.vue')),
  page('/shelf/wheel', () => import('@/features/bookcase/wheel/WheelPage.vue'), { darkTop: true }),
  page('/k/:token()', () => import('@/features/bookcase/sharing/visit/VisitPage.vue'), { public: true, menu: true }),
]

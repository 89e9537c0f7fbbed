/*
 * Lists the settings pages, along with the policy, the `soon` page and the kit. The list at
 * `/settings` is a page of its own only on screens that aren't wide; elsewhere its middleware
 * leads to a default setting. The width is read whenever the middleware runs, so a resized window
 * counts from the next visit.
 */
import { screenClassOf } from '@/utils/browser/screenClass'
import { splitDefaultPath } from '@/utils/browser/settingsSplit'
import { page } from '../page'

/** On wide screens, the list of settings is always shown beside one of its pages. */
const openFirstSettingOnWideScreens = () => screenClassOf(window.innerWidth) === 'wide' ? splitDefaultPath : undefined

/**
 * `:what(.*)*` takes any number of segments, including none: `/soon` matches, and `/soon/a/b`
 * gives `['a', 'b']`. The policy and the kit are public, so guests can open them too.
 */
export const settingsRoutes = [
  page('/settings', () => import('@/features/settings/SettingsPage.vue'), { middleware: [openFirstSettingOnWideScreens] }),
  page('/settings/profile', () => import('@/features/settings/profile/EditProfilePage.vue')),
  page('/settings/account', () => import('@/features/settings/account/AccountPage.vue')),
  page('/settings/language', () => import('@/features/settings/language/LanguagePage.vue')),
  page('/settings/notifications', () => import('@/features/settings/notifications/NotificationsPage.vue')),
  page('/settings/privacy', () => import('@/features/settings/privacy/PrivacyPage.vue')),
  page('/settings/shelves', () => import('@/features/settings/shelves/ShelvesPage.vue')),
  page('/settings/shelves-preview', () => import('@/features/settings/shelves/PreviewPage.vue')),
  page('/settings/blocked', () => import('@/features/settings/blocked/BlockedPage.vue')),
  page('/settings/warnings', () => import('@/features/settings/warnings/WarningsPage.vue')),
  page('/settings/import', () => import('@/features/settings/data/ImportExportPage.vue')),
  page('/settings/feedback', () => import('@/features/settings/feedback/FeedbackPage.vue')),
  page('/privacy-policy', () => import('@/features/settings/policy/PolicyPage.vue'), { public: true }),
  page('/soon/:what(.*)*', () => import('@/features/settings/soon/SoonPage.vue')),
  page('/kit', () => import('@/features/kit/KitPage.vue'), { public: true }),
]

import { screenClassOf } from '@/utils/browser/screenClass'
import { splitDefaultPath } from '@/utils/browser/settingsSplit'
import { beingBuilt, page } from '../page'

/** On wide screens the list never stands alone. */
const besideTheList = () => screenClassOf(window.innerWidth) === 'wide' ? splitDefaultPath : undefined

export const settingsRoutes = [
  page('/settings', beingBuilt, { middleware: [besideTheList] }),
  page('/settings/profile', beingBuilt),
  page('/settings/account', beingBuilt),
  page('/settings/language', beingBuilt),
  page('/settings/notifications', beingBuilt),
  page('/settings/privacy', beingBuilt),
  page('/settings/shelves', beingBuilt),
  page('/settings/shelves-preview', beingBuilt),
  page('/settings/blocked', beingBuilt),
  page('/settings/warnings', beingBuilt),
  page('/settings/import', beingBuilt),
  page('/settings/feedback', beingBuilt),
  page('/privacy-policy', beingBuilt, { public: true }),
  page('/soon/:what(.*)*', beingBuilt),
  page('/kit', () => import('@/features/kit/KitPage.vue'), { public: true }),
]

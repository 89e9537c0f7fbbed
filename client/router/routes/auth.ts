import { beingBuilt, page } from '../page'

export const authRoutes = [
  page('/', beingBuilt, { public: true }),
  page('/welcome', beingBuilt, { darkTop: true, public: true, guestOnly: true }),
  page('/login', beingBuilt, { darkTop: true, public: true, guestOnly: true }),
  page('/forgot-password', beingBuilt, { darkTop: true, public: true, guestOnly: true }),
  page('/reset-password', beingBuilt, { darkTop: true, public: true }),
  page('/onboarding/genres', beingBuilt, { darkTop: true, public: true }),
  page('/onboarding/goal', beingBuilt, { darkTop: true, public: true }),
  page('/onboarding/notifications', beingBuilt, { darkTop: true, public: true }),
  page('/onboarding/account', beingBuilt, { darkTop: true, public: true }),
  page('/onboarding/import', beingBuilt, { darkTop: true, menu: false }),
]

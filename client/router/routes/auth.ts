import { beingBuilt, page } from '../page'

const anybody = { darkTop: true, public: true }
const guestOnly = { ...anybody, guestOnly: true }

export const authRoutes = [
  page('/', () => import('@/features/auth/StartPage.vue'), { public: true }),
  page('/welcome', () => import('@/features/auth/WelcomePage.vue'), guestOnly),
  page('/login', () => import('@/features/auth/LoginPage.vue'), guestOnly),
  page('/forgot-password', () => import('@/features/auth/ForgotPasswordPage.vue'), guestOnly),
  page('/reset-password', () => import('@/features/auth/ResetPasswordPage.vue'), anybody),
  page('/onboarding/genres', beingBuilt, anybody),
  page('/onboarding/goal', beingBuilt, anybody),
  page('/onboarding/notifications', beingBuilt, anybody),
  page('/onboarding/account', beingBuilt, anybody),
  page('/onboarding/import', beingBuilt, { darkTop: true, menu: false }),
]

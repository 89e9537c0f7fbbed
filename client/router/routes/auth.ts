import { page } from '../page'

const anybody = { darkTop: true, public: true }
const guestOnly = { ...anybody, guestOnly: true }

export const authRoutes = [
  page('/', () => import('@/features/auth/StartPage.vue'), { public: true }),
  page('/welcome', () => import('@/features/auth/WelcomePage.vue'), {
    ...guestOnly, tallFooter: true, prefetch: '/onboarding/genres',
  }),
  page('/login', () => import('@/features/auth/LoginPage.vue'), {
    ...guestOnly, tallFooter: true, prefetch: '/home',
  }),
  page('/forgot-password', () => import('@/features/auth/ForgotPasswordPage.vue'), guestOnly),
  page('/reset-password', () => import('@/features/auth/ResetPasswordPage.vue'), anybody),
  page('/onboarding/genres', () => import('@/features/auth/onboarding/GenresPage.vue'), {
    ...anybody, tallFooter: true, prefetch: '/onboarding/goal',
  }),
  page('/onboarding/goal', () => import('@/features/auth/onboarding/GoalPage.vue'), {
    ...anybody, prefetch: '/onboarding/notifications',
  }),
  page('/onboarding/notifications', () => import('@/features/auth/onboarding/ReminderPage.vue'), {
    ...anybody, tallFooter: true, prefetch: '/onboarding/account',
  }),
  page('/onboarding/account', () => import('@/features/auth/onboarding/NewAccountPage.vue'), {
    ...anybody, guestOnly: '/onboarding/import', tallFooter: true, prefetch: '/onboarding/import',
  }),
  page('/onboarding/import', () => import('@/features/auth/onboarding/ImportPage.vue'), {
    darkTop: true, menu: false, tallFooter: true, prefetch: '/home',
  }),
]

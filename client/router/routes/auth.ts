import { page } from '../page'

const anybody = { darkTop: true, public: true }
const guestOnly = { ...anybody, guestOnly: true }

export const authRoutes = [
  page('/', () => import('@/features/auth/StartPage.vue'), { public: true }),
  page('/welcome', () => import('@/features/auth/WelcomePage.vue'), {
    ...guestOnly, tallFoot: true, next: '/onboarding/genres',
  }),
  page('/login', () => import('@/features/auth/LoginPage.vue'), {
    ...guestOnly, tallFoot: true, next: '/home',
  }),
  page('/forgot-password', () => import('@/features/auth/ForgotPasswordPage.vue'), guestOnly),
  page('/reset-password', () => import('@/features/auth/ResetPasswordPage.vue'), anybody),
  page('/onboarding/genres', () => import('@/features/auth/onboarding/GenresPage.vue'), {
    ...anybody, tallFoot: true, next: '/onboarding/goal',
  }),
  page('/onboarding/goal', () => import('@/features/auth/onboarding/GoalPage.vue'), {
    ...anybody, next: '/onboarding/notifications',
  }),
  page('/onboarding/notifications', () => import('@/features/auth/onboarding/ReminderPage.vue'), {
    ...anybody, tallFoot: true, next: '/onboarding/account',
  }),
  page('/onboarding/account', () => import('@/features/auth/onboarding/NewAccountPage.vue'), {
    ...anybody, guestOnly: '/onboarding/import', tallFoot: true, next: '/onboarding/import',
  }),
  page('/onboarding/import', () => import('@/features/auth/onboarding/ImportPage.vue'), {
    darkTop: true, menu: false, tallFoot: true, next: '/home',
  }),
]

/*
 * Defines the way from the start page through sign-in or onboarding to the import of books. Each
 * onboarding step names its successor in `prefetch`, from genres over goal, notifications and
 * account to import and then home. A change in the order of the steps must therefore also change
 * these entries.
 */
import { page } from '../page'

const publicPage = { darkTop: true, public: true }
const guestPage = { ...publicPage, guestOnly: true }

/**
 * The account page takes `publicPage` and sets its own `guestOnly` path, so readers with an
 * account go on to the import. The import page isn't public, so it needs `menu: false` to hide the
 * side navigation.
 */
export const authRoutes = [
  page('/', () => import('@/features/auth/StartPage.vue'), { public: true }),
  page('/welcome', () => import('@/features/auth/WelcomePage.vue'), {
    ...guestPage, tallFooter: true, prefetch: '/onboarding/genres',
  }),
  page('/login', () => import('@/features/auth/LoginPage.vue'), {
    ...guestPage, tallFooter: true, prefetch: '/home',
  }),
  page('/forgot-password', () => import('@/features/auth/ForgotPasswordPage.vue'), guestPage),
  page('/reset-password', () => import('@/features/auth/ResetPasswordPage.vue'), publicPage),
  page('/onboarding/genres', () => import('@/features/auth/onboarding/GenresPage.vue'), {
    ...publicPage, tallFooter: true, prefetch: '/onboarding/goal',
  }),
  page('/onboarding/goal', () => import('@/features/auth/onboarding/GoalPage.vue'), {
    ...publicPage, prefetch: '/onboarding/notifications',
  }),
  page('/onboarding/notifications', () => import('@/features/auth/onboarding/ReminderPage.vue'), {
    ...publicPage, tallFooter: true, prefetch: '/onboarding/account',
  }),
  page('/onboarding/account', () => import('@/features/auth/onboarding/NewAccountPage.vue'), {
    ...publicPage, guestOnly: '/onboarding/import', tallFooter: true, prefetch: '/onboarding/import',
  }),
  page('/onboarding/import', () => import('@/features/auth/onboarding/ImportPage.vue'), {
    darkTop: true, menu: false, tallFooter: true, prefetch: '/home',
  }),
]

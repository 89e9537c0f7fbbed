/*
 * Lists the pages of challenges, badges and book colours, none of them open to guests.
 */
import { page } from '../page'

/**
 * `/challenges/season` and `/challenges/badges` also fit `/challenges/:id()`. They still open
 * their own pages, because vue-router ranks fixed segments above parameters.
 */
export const challengesRoutes = [
  page('/challenges', () => import('@/features/challenges/list/ChallengesPage.vue'), { layout: 'tabs' }),
  page('/challenges/:id()', () => import('@/features/challenges/frame/ChallengePage.vue')),
  page('/challenges/:id()/share', () => import('@/features/challenges/share/ChallengeSharePage.vue')),
  page('/challenges/season', () => import('@/features/challenges/season/SeasonPage.vue'), { darkTop: true }),
  page('/challenges/badges', () => import('@/features/badges/BadgesPage.vue')),
  page('/challenges/badges/:key()/share', () => import('@/features/badges/share/BadgeSharePage.vue')),
  page('/challenges/color/:userBookId()', () => import('@/features/challenges/colours/ColorPage.vue')),
]

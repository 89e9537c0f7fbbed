/*
 * Lists the pages for reading with others, from shared reads and clubs to friends, along with the
 * reader's own profile.
 */
import { page } from '../page'

/**
 * `BuddySharePage` serves two routes, one with the `id` of a read and one with a `userId`, so it
 * must cope with either parameter. People have the extra segment `u`, which keeps a username such
 * as `find` apart from the page `/buddy/find`. `/buddy/club/new` wins over `:id()` as a fixed
 * path.
 */
export const socialRoutes = [
  page('/buddy', () => import('@/features/social/hub/BuddyPage.vue'), { layout: 'tabs' }),
  page('/buddy/start', () => import('@/features/social/start/NewReadPage.vue')),
  page('/buddy/read/:id()', () => import('@/features/social/read/ReadPage.vue')),
  page('/buddy/read/:id()/chat', () => import('@/features/social/chat/ChatPage.vue')),
  page('/buddy/read/:id()/share', () => import('@/features/social/share/BuddySharePage.vue')),
  page('/buddy/club/new', () => import('@/features/social/club/NewClubPage.vue')),
  page('/buddy/club/:id()', () => import('@/features/social/club/ClubPage.vue'), { layout: 'tabs', darkTop: true }),
  page('/buddy/find', () => import('@/features/social/find/FindPage.vue')),
  page('/buddy/friends', () => import('@/features/social/friends/FriendsPage.vue')),
  page('/buddy/u/:username()', () => import('@/features/social/person/PersonPage.vue')),
  page('/buddy/recommend', () => import('@/features/social/recommend/RecommendPage.vue')),
  page('/buddy/together/:userId()', () => import('@/features/social/share/BuddySharePage.vue')),
  page('/v/:username()', () => import('@/features/social/person/InvitePage.vue')),
  page('/profile', () => import('@/features/profile/ProfilePage.vue'), { layout: 'tabs', darkTop: true }),
  page('/share/profile', () => import('@/features/profile/share/ProfileSharePage.vue')),
]

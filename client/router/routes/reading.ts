/*
 * Lists the pages around the reading of one book, from the session and its summary to progress and
 * review. Two middlewares look up the session stored for the book and choose between timer and
 * summary. One acts only on stopped sessions and the other only on running ones, so they can't
 * send the reader back and forth over the same session.
 */
import { loadSessionState } from '@/core/sessionTimerStorage'
import { lastReaderId } from '@/core/signIn'
import { isImplausiblyLong, isStopped } from '@/utils/reading/readingSession'
import { page, type RouteMiddleware } from '../page'

/** The reader must first confirm the minutes of a forgotten session, because a new one would replace it. */
const redirectToUnconfirmedSession: RouteMiddleware = ({ params: { id } }) => {
  // Route parameters may be typed as lists, hence `String`. The session belongs to a book and a
  // reader, so both are needed to find it.
  const session = loadSessionState(String(id), lastReaderId() ?? '')
  // A running session, or a stopped one of plausible length, opens the session page as usual.
  return session && isStopped(session) && isImplausiblyLong(session) ? `/reading/${id}/session-done` : undefined
}

/** The summary of an earlier session redirects to the book's current session, if there is one. */
const redirectToRunningSession: RouteMiddleware = ({ params: { id } }) => {
  const session = loadSessionState(String(id), lastReaderId() ?? '')
  // With a running session for book 7, `/reading/7/session-done` leads to `/reading/7/session`.
  return session && !isStopped(session) ? `/reading/${id}/session` : undefined
}

/**
 * These routes aren't public, so the full-screen ones need `menu: false` to hide the side
 * navigation.
 */
export const readingRoutes = [
  page('/reading/:id()/session', () => import('@/features/reading/session/SessionPage.vue'), {
    darkTop: true, menu: false, prefetch: '/reading/id/session-done', middleware: [redirectToUnconfirmedSession],
  }),
  page('/reading/:id()/session-done', () => import('@/features/reading/summary/SummaryPage.vue'), {
    darkTop: true, menu: false, tallFooter: true, middleware: [redirectToRunningSession],
  }),
  page('/reading/:id()/finished', () => import('@/features/reading/finished/FinishedPage.vue'), {
    darkTop: true, menu: false, tallFooter: true,
  }),
  page('/reading/:id()/progress', () => import('@/features/reading/progress/ProgressPage.vue'), {
    darkTop: true, pageTurn: false, prefetch: ['/reading/id/finished', '/reading/id/more'],
  }),
  page('/reading/:id()/more', () => import('@/features/reading/status/StatusPage.vue'), { darkTop: true, pageTurn: false }),
  page('/reading/:id()/share', () => import('@/features/reading/finished/FinishedSharePage.vue')),
  page('/reading/:id()/review', () => import('@/features/reading/review/ReviewPage.vue'), { tallFooter: true }),
  page('/reading/:id()/review/mood', () => import('@/features/reading/review/MoodPage.vue')),
  page('/reading/:id()/review/warnings', () => import('@/features/reading/review/ReviewWarningsPage.vue')),
]

import { START_LOCATION, type RouteLocationNormalized, type RouteMeta } from 'vue-router'
import { appError } from '@/app/appError'
import { launchLayer } from '@/app/launch/layer'
import { serverResponded } from '@/core/api'
import { ignoreApiError } from '@/core/logErrors'
import { rememberIfInvitation } from '@/core/shareLinks'
import { lastReaderId, readerKey } from '@/core/signIn'
import { router } from '@/router'
import { useAuthStore } from '@/stores/auth'
import { readerChanged } from '@/stores/events'
import { splitPathQuery } from '@/utils/browser/query'

/** Returns the path to redirect to if the reader or guest may not open the page, or else null. */
export function guardRedirect(flags: Pick<RouteMeta, 'public' | 'guestOnly'>, signedIn: boolean): string | null {
  if (!signedIn && flags.public !== true) return '/welcome'
  if (!signedIn || !flags.guestOnly) return null
  return flags.guestOnly === true ? '/home' : flags.guestOnly
}

/** Whether the history is already at the page's entry: after going back or forward, and when the app starts. */
const isCurrentEntry = ({ fullPath }: RouteLocationNormalized) =>
  (window.history.state as { current?: string } | null)?.current === fullPath

/** Replaces the history entry only if it belongs to the forbidden page. Otherwise, the previous page would get lost. */
const redirectFrom = (to: RouteLocationNormalized, redirect: string) =>
  ({ ...splitPathQuery(redirect), ...isCurrentEntry(to) && { replace: true } })

const isOnboarding = ({ path }: RouteLocationNormalized) => path.startsWith('/onboarding/')

/** Redirects readers and guests away from pages that they may not open. */
export function guardRoutes() {
  router.beforeEach(async (to, from) => {
    const auth = useAuthStore()
    await auth.load().catch(ignoreApiError)
    if (isLaunchScreenShown()) {
      // The page may change the URL before the app reloads, so remember a guest's invitation now.
      if (!lastReaderId()) rememberIfInvitation(to.path)
      return true
    }
    // An error has removed the launch screen before the reader was known, so reload here.
    const wasLaunchInterrupted = auth.isReaderUnknown && from !== START_LOCATION
    if (wasLaunchInterrupted) return restartAppAt(to.fullPath)
    return allowOrRedirect(to, from)
  })

  router.beforeEach(to => {
    const redirect = to.meta.middleware?.map(middleware => middleware(to)).find(Boolean)
    return redirect ? redirectFrom(to, redirect) : true
  })

  router.afterEach((to, from, failure) => {
    if (failure) return
    const isUnknownPage = to.matched.length === 0
    if (isUnknownPage) appError.value = { statusCode: 404, message: `Page not found: ${to.fullPath}` }
    // Each navigation clears the error, except for the first one, since the error may come from the launch.
    else if (from !== START_LOCATION) appError.value = null
  })

  readerChanged.on(leaveForbiddenPage)
  // After an offline sign-out, the welcome page may have failed to load. Try again when the server responds.
  serverResponded.on(() => { if (!lastReaderId()) leaveForbiddenPage() })
  window.addEventListener('storage', ({ key }) => { if (key === readerKey) followReaderOfOtherTabs() })
}

/** Whether the launch screen covers the page because the server can't be reached. It reloads the app later. */
const isLaunchScreenShown = () => useAuthStore().isReaderUnknown && launchLayer() !== null

/** Reloads the app. The promise never settles, so that the router doesn't open the page before that. */
function restartAppAt(path: string): Promise<never> {
  window.location.assign(path)
  return new Promise(() => {})
}

function allowOrRedirect(to: RouteLocationNormalized, from: RouteLocationNormalized) {
  const { settings, signedIn } = useAuthStore()
  // The start page is empty, so always redirect. The launch layer stays until the next page has loaded.
  if (to.path === '/') return { path: signedIn ? '/home' : '/welcome', replace: true }
  // A signed-in reader may request another reset link, for another account or their own forgotten password.
  const needsNewResetLink = from.path === '/reset-password' && to.path === '/forgot-password'
  if (needsNewResetLink) return true
  // After onboarding is finished, going back to its pages opens home instead.
  const isGoingBack = from !== START_LOCATION && isCurrentEntry(to)
  const returnsToOnboarding = isGoingBack && isOnboarding(to) && !isOnboarding(from)
  if (settings?.onboarded && returnsToOnboarding) return redirectFrom(to, '/home')

  const redirect = guardRedirect(to.meta, signedIn)
  if (redirect && !signedIn) rememberIfInvitation(to.path)
  return redirect ? redirectFrom(to, redirect) : true
}

/** Leaves the page if the new reader or guest may not see it. */
function leaveForbiddenPage() {
  if (isLaunchScreenShown()) return
  const current = router.currentRoute.value
  const redirect = current !== START_LOCATION && guardRedirect(current.meta, useAuthStore().signedIn)
  if (redirect) router.replace(redirect).catch(() => window.location.replace(redirect))
}

/**
 * All tabs of a browser share one sign-in session. If the reader changes in another tab, this one would show and change
 * the wrong data, or still show the sign-in page.
 */
function followReaderOfOtherTabs() {
  const auth = useAuthStore()
  const readerId = lastReaderId()
  const hasSignedOut = auth.me && !readerId
  // After a sign-out, don't reload, because the device may be offline.
  if (hasSignedOut) return void auth.forgetSession()
  const isOutdated = auth.me ? auth.me.id !== readerId : readerId && router.currentRoute.value.meta.guestOnly
  if (isOutdated) window.location.reload()
}

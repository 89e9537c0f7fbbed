import { START_LOCATION, type RouteLocationNormalized, type RouteMeta } from 'vue-router'
import { appError } from '@/app/appError'
import { launchLayer } from '@/app/launch/layer'
import { serverResponded } from '@/core/api'
import { ignoreApiError } from '@/core/faults'
import { rememberInvitation } from '@/core/shareLinks'
import { lastReaderId, readerKey } from '@/core/signIn'
import { router } from '@/router'
import { useAuthStore } from '@/stores/auth'
import { readerChanged } from '@/stores/events'
import { splitPathQuery } from '@/utils/browser/query'

/** Where a page sends somebody who has no business there. */
export function guardRedirect(flags: Pick<RouteMeta, 'public' | 'guestOnly'>, signedIn: boolean): string | null {
  if (!signedIn && flags.public !== true) return '/welcome'
  if (!signedIn || !flags.guestOnly) return null
  return flags.guestOnly === true ? '/home' : flags.guestOnly
}

/** Whoever goes back or forth stands at the entry of a page already, as does whoever opens the app there. */
const isCurrentEntry = ({ fullPath }: RouteLocationNormalized) =>
  (window.history.state as { current?: string } | null)?.current === fullPath

/** Another page takes the entry of one that isn't shown. On the way to a new entry, the page before must stay. */
const redirectFrom = (to: RouteLocationNormalized, redirect: string) =>
  ({ ...splitPathQuery(redirect), ...isCurrentEntry(to) && { replace: true } })

const isOnboarding = ({ path }: RouteLocationNormalized) => path.startsWith('/onboarding/')

/** Lets everybody see only the pages that are theirs. */
export function guards() {
  const auth = useAuthStore()
  /** The launch screen lies over every page, and starts the app afresh at its address. */
  const isLaunchScreenShown = () => auth.isReaderUnknown && launchLayer() !== null

  router.beforeEach(async (to, from) => {
    await auth.load().catch(ignoreApiError)
    if (isLaunchScreenShown()) {
      // Before that, the page may lead a guest on from the link.
      if (!lastReaderId()) rememberInvitation(to.path)
      return true
    }
    // An error took the launch screen away before anybody could say who is here.
    if (auth.isReaderUnknown && from !== START_LOCATION) {
      window.location.assign(to.fullPath)
      return new Promise(() => {})
    }
    // The start page shows nothing: the launch layer stays until there is the page that it leads to.
    if (to.path === '/') return { path: auth.signedIn ? '/home' : '/welcome', replace: true }
    // Who needs another reset link stays signed in: it may be for somebody else, or for a password that is forgotten.
    if (from.path === '/reset-password' && to.path === '/forgot-password') return true
    // The first steps are behind whoever has taken them all: the way back doesn't lead through them once more.
    const isGoingBack = from !== START_LOCATION && isCurrentEntry(to) && !isOnboarding(from)
    if (auth.settings?.onboarded && isOnboarding(to) && isGoingBack) return redirectFrom(to, '/home')
    const redirect = guardRedirect(to.meta, auth.signedIn)
    if (redirect && !auth.signedIn) rememberInvitation(to.path)
    return redirect ? redirectFrom(to, redirect) : true
  })

  router.beforeEach(to => {
    const redirect = to.meta.middleware?.map(middleware => middleware(to)).find(Boolean)
    return redirect ? redirectFrom(to, redirect) : true
  })

  router.afterEach((to, from, failure) => {
    if (failure) return
    if (to.matched.length === 0) appError.value = { statusCode: 404, message: `Page not found: ${to.fullPath}` }
    // Whoever goes on leaves the error behind, unless it is the start itself that failed.
    else if (from !== START_LOCATION) appError.value = null
  })

  // A page of a reader who has gone doesn't stay on the screen.
  function leaveForbiddenPage() {
    if (isLaunchScreenShown()) return
    const current = router.currentRoute.value
    const redirect = current !== START_LOCATION && guardRedirect(current.meta, auth.signedIn)
    if (redirect) router.replace(redirect).catch(() => window.location.replace(redirect))
  }
  readerChanged.on(leaveForbiddenPage)
  // Who signed out without a connection may have found no way out: the code of the welcome page was missing.
  serverResponded.on(() => { if (!lastReaderId()) leaveForbiddenPage() })

  // All tabs of a browser share one sign-in. After a change in another, this one would show and write the wrong books,
  // or ask somebody to sign in who has.
  window.addEventListener('storage', ({ key }) => {
    if (key !== readerKey) return
    const readerId = lastReaderId()
    // Whoever has signed out there may have done so without a connection, and then no page could be loaded.
    if (auth.me && !readerId) return void auth.forgetSession()
    const isOutdated = auth.me ? auth.me.id !== readerId : readerId && router.currentRoute.value.meta.guestOnly
    if (isOutdated) window.location.reload()
  })
}

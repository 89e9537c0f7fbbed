import { isTabRoot, tabRootPaths } from './tabs'

/** The pages from the start to a new account, in order. */
export const guestFlowPaths = [
  '/', '/welcome', '/login', '/forgot-password', '/reset-password',
  '/onboarding/genres', '/onboarding/goal', '/onboarding/notifications', '/onboarding/account', '/onboarding/import',
]

export const pathDepth = (path: string) => isTabRoot(path) ? 0 : path.split('/').filter(Boolean).length

/** Derives the direction of a page turn from the two paths. */
export function turnDirection(from: string, to: string): 'forward' | 'back' {
  const fromStep = guestFlowPaths.indexOf(from)
  const toStep = guestFlowPaths.indexOf(to)
  const isFromGuestFlow = fromStep >= 0
  const isToGuestFlow = toStep >= 0
  if (isToGuestFlow) return isFromGuestFlow && toStep >= fromStep ? 'forward' : 'back'
  if (isFromGuestFlow) return 'forward'

  const depthChange = pathDepth(to) - pathDepth(from)
  if (depthChange !== 0) return depthChange > 0 ? 'forward' : 'back'
  if (!isTabRoot(from) || !isTabRoot(to)) return 'forward'
  return tabRootPaths.indexOf(to) < tabRootPaths.indexOf(from) ? 'back' : 'forward'
}

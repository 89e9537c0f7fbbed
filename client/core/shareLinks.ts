import { readStoredText, writeStoredText } from '@/utils/browser/storage'
import { webLinkOrigin } from './platform'

/** What names a public bookcase in its link. */
export const shareTokenPattern = /^[A-Za-z\d]{22}$/

const casePrefix = '/k/'

export const publicCasePath = (token: string): string => casePrefix + token

/** The link to a public bookcase, and a short form of it for the eye. */
export function publicCaseUrls(token: string): { url: string, short: string } {
  const url = webLinkOrigin() + publicCasePath(token)
  return { url, short: url.replace(/^[a-z]+:\/\//, '') }
}

const isCasePath = (path: string) =>
  path.startsWith(casePrefix) && shareTokenPattern.test(path.slice(casePrefix.length))

/** Where a link leads that opens the phone app; null for any but a public bookcase. */
export function parseDeepLink(url: string): string | null {
  const path = pathOf(url)
  return isCasePath(path) ? path : null
}

/** Nothing for what is no address. `URL.canParse` would ask first, but an iPhone has it only since iOS 17. */
function pathOf(url: string): string {
  try {
    return new URL(url).pathname
  } catch {
    return ''
  }
}

const returnKey = 'ruvo.returnTo'

/** A guest leaves a public bookcase to sign up or in, and wants to come back to it. Other paths are not remembered. */
export function rememberReturnTo(path: string) {
  if (isCasePath(path)) keepForTab(returnKey, path)
}

/** The way back, given once. */
export function takeReturnTo(): string | null {
  const path = takeFromTab(returnKey)
  return path && isCasePath(path) ? path : null
}

const invitedKey = 'ruvo.invitedTo'

/** Where mails lead that tell of more than one thing. */
const mailedPaths = ['/buddy', '/buddy/find', '/challenges/badges', '/search']

/**
 * What readers send to somebody new: their invitation, a book, or a club that everybody with the link may join; and
 * where mails lead.
 */
const isInvitation = (path: string) =>
  mailedPaths.includes(path) || /^\/(v|book|buddy\/(club|read))\/[^/?#]+$/.test(path)

/** These pages are for readers only: a guest sees them after signing up or in. Other paths are not remembered. */
export function rememberInvitation(path: string) {
  if (isInvitation(path)) keepForTab(invitedKey, path)
}

/** Where the link leads by which somebody came here who has just signed up or in, given once. */
export function takeRedirect(): string | null {
  const invitation = takeFromTab(invitedKey)
  return takeReturnTo() ?? (invitation && isInvitation(invitation) ? invitation : null)
}

function rememberWayOn(path: string | null) {
  if (!path) return
  rememberReturnTo(path)
  rememberInvitation(path)
}

const handedOnKey = 'ruvo.wayOn'

/** Whoever has forgotten their password goes on in another tab, by the link in a mail. */
export function saveRedirectForOtherTab() {
  const path = takeRedirect()
  rememberWayOn(path)
  writeStoredText(handedOnKey, path)
}

export function restoreRedirect() {
  rememberWayOn(readStoredText(handedOnKey))
  writeStoredText(handedOnKey, null)
}

function keepForTab(key: string, path: string) {
  try {
    sessionStorage.setItem(key, path)
  } catch {
    // Without storage the reader arrives at home instead.
  }
}

function takeFromTab(key: string): string | null {
  try {
    const path = sessionStorage.getItem(key)
    sessionStorage.removeItem(key)
    return path
  } catch {
    return null
  }
}

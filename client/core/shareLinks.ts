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
  const path = parsePath(url)
  return isCasePath(path) ? path : null
}

/** Nothing for what is no address. `URL.canParse` would ask first, but an iPhone has it only since iOS 17. */
function parsePath(url: string): string {
  try {
    return new URL(url).pathname
  } catch {
    return ''
  }
}

const returnKey = 'ruvo.returnTo'

/** A guest leaves a public bookcase to sign up or in, and wants to come back to it. Other paths are not remembered. */
export function rememberReturnTo(path: string) {
  if (isCasePath(path)) storeForTab(returnKey, path)
}

/** The way back, given once. */
export function takeReturnTo(): string | null {
  const path = takeFromTab(returnKey)
  return path && isCasePath(path) ? path : null
}

const invitationKey = 'ruvo.invitedTo'

/** Where mails lead that tell of more than one thing. */
const mailedPaths = ['/buddy', '/buddy/find', '/challenges/badges', '/search']

/**
 * What readers send to somebody new: their invitation, a book, or a club that everybody with the link may join; and
 * where mails lead.
 */
const isInvitationPath = (path: string) =>
  mailedPaths.includes(path) || /^\/(v|book|buddy\/(club|read))\/[^/?#]+$/.test(path)

/** These pages are for readers only: a guest sees them after signing up or in. Other paths are not remembered. */
export function rememberInvitation(path: string) {
  if (isInvitationPath(path)) storeForTab(invitationKey, path)
}

/** Where the link leads by which somebody came here who has just signed up or in, given once. */
export function takeRedirect(): string | null {
  const invitation = takeFromTab(invitationKey)
  return takeReturnTo() ?? (invitation && isInvitationPath(invitation) ? invitation : null)
}

function rememberRedirect(path: string | null) {
  if (!path) return
  rememberReturnTo(path)
  rememberInvitation(path)
}

const otherTabKey = 'ruvo.wayOn'

/** Whoever has forgotten their password goes on in another tab, by the link in a mail. */
export function saveRedirectForOtherTab() {
  const path = takeRedirect()
  rememberRedirect(path)
  writeStoredText(otherTabKey, path)
}

export function restoreRedirect() {
  rememberRedirect(readStoredText(otherTabKey))
  writeStoredText(otherTabKey, null)
}

function storeForTab(key: string, path: string) {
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

import { readStoredText, writeStoredText } from '@/utils/browser/storage'
import { webLinkOrigin } from './platform'

/** The token in the link to a public bookcase. */
export const shareTokenPattern = /^[A-Za-z\d]{22}$/

const casePrefix = '/k/'

export const publicCasePath = (token: string): string => casePrefix + token

/** Returns the link to a public bookcase, and a short form of it for display. */
export function publicCaseUrls(token: string): { url: string, short: string } {
  const url = webLinkOrigin() + publicCasePath(token)
  return { url, short: url.replace(/^[a-z]+:\/\//, '') }
}

const isCasePath = (path: string) =>
  path.startsWith(casePrefix) && shareTokenPattern.test(path.slice(casePrefix.length))

/** Returns the page to open for a link that started the phone app, or null if it isn't a public bookcase. */
export function parseDeepLink(url: string): string | null {
  const path = parsePath(url)
  return isCasePath(path) ? path : null
}

/** Returns an empty string for an invalid URL. `URL.canParse` would be simpler, but needs iOS 17. */
function parsePath(url: string): string {
  try {
    return new URL(url).pathname
  } catch {
    return ''
  }
}

const returnKey = 'ruvo.returnTo'

/** Stores the public bookcase that a guest leaves to sign up or in, so that they can return. Ignores other paths. */
export function rememberReturnTo(path: string) {
  if (isCasePath(path)) saveToSessionStorage(returnKey, path)
}

/** Returns the stored bookcase and removes it. */
export function takeReturnTo(): string | null {
  const path = takeFromSessionStorage(returnKey)
  return path && isCasePath(path) ? path : null
}

const invitationKey = 'ruvo.invitedTo'

/** Pages to which e-mails link, apart from those of a single book, club or shared read. */
const mailedPaths = ['/buddy', '/buddy/find', '/challenges/badges', '/search']

/** Whether the path is an invitation, book or club that readers share with new people, or a link from an e-mail. */
const isInvitationPath = (path: string) =>
  mailedPaths.includes(path) || /^\/(v|book|buddy\/(club|read))\/[^/?#]+$/.test(path)

/** Stores the page that a guest can see only after signing up or in. Ignores paths that aren't invitations. */
export function rememberIfInvitation(path: string) {
  if (isInvitationPath(path)) saveToSessionStorage(invitationKey, path)
}

/** Returns the page to open after signing up or in, and removes it. */
export function takeRedirect(): string | null {
  const invitation = takeFromSessionStorage(invitationKey)
  return takeReturnTo() ?? (invitation && isInvitationPath(invitation) ? invitation : null)
}

function rememberRedirect(path: string | null) {
  if (!path) return
  rememberReturnTo(path)
  rememberIfInvitation(path)
}

const otherTabKey = 'ruvo.wayOn'

/** The link for a new password opens another tab, which must know the page to open after signing in. */
export function saveRedirectForOtherTab() {
  const path = takeRedirect()
  rememberRedirect(path)
  writeStoredText(otherTabKey, path)
}

export function restoreRedirectForLogin() {
  rememberRedirect(readStoredText(otherTabKey))
  writeStoredText(otherTabKey, null)
}

function saveToSessionStorage(key: string, path: string) {
  try {
    sessionStorage.setItem(key, path)
  } catch {
    // Without storage, the home page opens after signing in.
  }
}

function takeFromSessionStorage(key: string): string | null {
  try {
    const path = sessionStorage.getItem(key)
    sessionStorage.removeItem(key)
    return path
  } catch {
    return null
  }
}

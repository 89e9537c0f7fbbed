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
  const path = URL.canParse(url) ? new URL(url).pathname : ''
  return isCasePath(path) ? path : null
}

const returnKey = 'ruvo.returnTo'

/** A guest leaves a public bookcase to sign up or in, and wants to come back to it. Other paths are not remembered. */
export function rememberReturnTo(path: string) {
  if (!isCasePath(path)) return
  try {
    sessionStorage.setItem(returnKey, path)
  } catch {
    // Without storage the reader arrives at home instead.
  }
}

/** The way back, given once. */
export function takeReturnTo(): string | null {
  try {
    const path = sessionStorage.getItem(returnKey)
    sessionStorage.removeItem(returnKey)
    return path && isCasePath(path) ? path : null
  } catch {
    return null
  }
}

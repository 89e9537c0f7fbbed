// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import {
  saveRedirectForOtherTab, parseDeepLink, publicCasePath, publicCaseUrls, rememberIfInvitation,
  rememberReturnTo, takeReturnTo,
  restoreRedirectForLogin, takeRedirect,
} from './shareLinks'

const token = 'abcDEF1234567890abcDEF'

// `publicCaseUrls` strips the scheme from the full link, so the short one starts with the host.
test('returns a full and a short link to a public bookcase', () => {
  const { url, short } = publicCaseUrls(token)
  expect(url).toBe(`${location.origin}/k/${token}`)
  expect(short).toBe(`${location.host}/k/${token}`)
})

test('after signing in, a guest returns only once to a public bookcase', () => {
  rememberReturnTo(publicCasePath(token))
  // None of these may replace the stored path: they are another page, a longer path, and tokens of
  // 23 characters, of 21, and of 22 with a hyphen.
  for (const path of ['/book/1', `/k/${token}/more`, `/k/${token}1`, `/k/${token.slice(1)}`, `/k/${token.slice(1)}-`]) {
    rememberReturnTo(path)
  }
  expect([takeReturnTo(), takeReturnTo()]).toEqual([`/k/${token}`, null])

  // Writing directly skips the check in `rememberReturnTo`. `takeReturnTo` checks the path again,
  // and removes it even if it is invalid.
  sessionStorage.setItem('ruvo.returnTo', '//elsewhere.example')
  expect(takeReturnTo()).toBeNull()
  expect(sessionStorage).toHaveLength(0)
})

test('after signing in, opens the invitation, book, club or e-mail link only once', () => {
  // `/book/1` replaces `/v/ada`, since there is one slot. The three paths after it match no
  // pattern and leave it alone.
  for (const path of ['/v/ada', '/book/1', '/home', '/v/ada/more', '//elsewhere.example']) rememberIfInvitation(path)
  expect([takeRedirect(), takeRedirect()]).toEqual(['/book/1', null])

  for (const path of ['/buddy/club/1', '/buddy/read/1', '/buddy/find']) {
    rememberIfInvitation(path)
    expect(takeRedirect()).toBe(path)
  }

  rememberIfInvitation('/v/ada')
  rememberReturnTo(publicCasePath(token))
  // `takeRedirect` removes the invitation even when the bookcase wins, so the second call finds
  // nothing.
  expect([takeRedirect(), takeRedirect()], 'the public bookcase takes precedence').toEqual([`/k/${token}`, null])
})

test('opens the requested page after signing in, even in the tab that sets a new password', () => {
  rememberIfInvitation('/v/ada')
  saveRedirectForOtherTab()
  expect(takeRedirect(), 'the first tab still opens it, too').toBe('/v/ada')
  // One session storage plays both tabs here: the line above emptied it, and this refills it from
  // the copy.
  restoreRedirectForLogin()
  expect(takeRedirect()).toBe('/v/ada')

  rememberIfInvitation('/v/ada')
  saveRedirectForOtherTab()
  takeRedirect()
  // With no page left to open, this saves null over the earlier `/v/ada`.
  saveRedirectForOtherTab()
  restoreRedirectForLogin()
  expect(takeRedirect(), 'an older page is removed').toBeNull()
})

test('only links to a public bookcase open a page of the phone app', () => {
  expect(parseDeepLink(`https://ruvo.example/k/${token}?from=mail#top`)).toBe(`/k/${token}`)
  // The last two aren't absolute URLs, so parsing them throws and yields an empty path.
  for (const url of [`https://ruvo.example/k/${token.slice(1)}`, 'https://ruvo.example/home', `/k/${token}`, '']) {
    expect(parseDeepLink(url)).toBeNull()
  }
})

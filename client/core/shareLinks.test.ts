// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import {
  saveRedirectForOtherTab, parseDeepLink, publicCasePath, publicCaseUrls, rememberInvitation,
  rememberReturnTo, takeReturnTo,
  restoreRedirect, takeRedirect,
} from './shareLinks'

const token = 'abcDEF1234567890abcDEF'

test('a link in full, and for the eye', () => {
  const { url, short } = publicCaseUrls(token)
  expect(url).toBe(`${location.origin}/k/${token}`)
  expect(short).toBe(`${location.host}/k/${token}`)
})

test('the way back leads to a shared bookcase only, and once', () => {
  rememberReturnTo(publicCasePath(token))
  for (const path of ['/book/1', `/k/${token}/more`, `/k/${token}1`, `/k/${token.slice(1)}`, `/k/${token.slice(1)}-`]) {
    rememberReturnTo(path)
  }
  expect([takeReturnTo(), takeReturnTo()]).toEqual([`/k/${token}`, null])

  sessionStorage.setItem('ruvo.returnTo', '//elsewhere.example')
  expect(takeReturnTo()).toBeNull()
  expect(sessionStorage).toHaveLength(0)
})

test('whoever came by an invitation, a shared book, or the link of a club or a mail is led there, once', () => {
  for (const path of ['/v/ada', '/book/1', '/home', '/v/ada/more', '//elsewhere.example']) rememberInvitation(path)
  expect([takeRedirect(), takeRedirect()]).toEqual(['/book/1', null])

  for (const path of ['/buddy/club/1', '/buddy/read/1', '/buddy/find']) {
    rememberInvitation(path)
    expect(takeRedirect()).toBe(path)
  }

  rememberInvitation('/v/ada')
  rememberReturnTo(publicCasePath(token))
  expect([takeRedirect(), takeRedirect()], 'the bookcase that they left comes first').toEqual([`/k/${token}`, null])
})

test('the way on goes along to the tab in which a new password is chosen', () => {
  rememberInvitation('/v/ada')
  saveRedirectForOtherTab()
  expect(takeRedirect(), 'whoever remembers the password after all goes on here').toBe('/v/ada')
  restoreRedirect()
  expect(takeRedirect()).toBe('/v/ada')

  rememberInvitation('/v/ada')
  saveRedirectForOtherTab()
  takeRedirect()
  saveRedirectForOtherTab()
  restoreRedirect()
  expect(takeRedirect(), 'an older way is forgotten').toBeNull()
})

test('only a public bookcase opens the phone app', () => {
  expect(parseDeepLink(`https://ruvo.example/k/${token}?from=mail#top`)).toBe(`/k/${token}`)
  for (const url of [`https://ruvo.example/k/${token.slice(1)}`, 'https://ruvo.example/home', `/k/${token}`, '']) {
    expect(parseDeepLink(url)).toBeNull()
  }
})

// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { parseDeepLink, publicCasePath, publicCaseUrls, rememberReturnTo, takeReturnTo } from './shareLinks'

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

test('only a public bookcase opens the phone app', () => {
  expect(parseDeepLink(`https://ruvo.example/k/${token}?from=mail#top`)).toBe(`/k/${token}`)
  for (const url of [`https://ruvo.example/k/${token.slice(1)}`, 'https://ruvo.example/home', `/k/${token}`, '']) {
    expect(parseDeepLink(url)).toBeNull()
  }
})

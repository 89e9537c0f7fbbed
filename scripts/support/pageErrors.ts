import type { Page } from 'playwright-core'

/** Errors that are expected: browsers cancel requests when a page is left, and some tests cut the connection. */
const harmless = ['net::ERR_ABORTED', 'net::ERR_INTERNET_DISCONNECTED']

/** Collects console errors, failed requests, and responses with a status of at least `worstStatus`. */
export function collectPageErrors(page: Page, worstStatus: number): string[] {
  const complaints: string[] = []
  page.on('console', message => {
    // Failed requests are reported below, with their address.
    if (message.type() === 'error' && !message.text().startsWith('Failed to load')) complaints.push(message.text())
  })
  page.on('pageerror', error => complaints.push(error.stack ?? String(error)))
  page.on('requestfailed', request => {
    const reason = request.failure()?.errorText ?? ''
    if (!harmless.includes(reason)) complaints.push(`${request.url()} failed`)
  })
  page.on('response', response => {
    const { pathname } = new URL(response.url())
    const isGuest = response.status() === 401 && pathname === '/api/me'
    // A HEAD request only checks whether something exists.
    const isQuestion = response.request().method() === 'HEAD' && response.status() === 404
    if (response.status() >= worstStatus && !isGuest && !isQuestion) {
      complaints.push(`${response.status()} ${response.request().method()} ${pathname}`)
    }
  })
  return complaints
}

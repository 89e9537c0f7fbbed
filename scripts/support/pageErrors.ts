import type { Page } from 'playwright-core'

/** The browser gives up requests itself when a page is left, and some tests cut the connection. */
const harmless = ['net::ERR_ABORTED', 'net::ERR_INTERNET_DISCONNECTED']

/** Collects what goes wrong on a page: errors in its console, requests that fail, answers from `worstStatus` on. */
export function collectPageErrors(page: Page, worstStatus: number): string[] {
  const complaints: string[] = []
  page.on('console', message => {
    // Failed requests speak for themselves below, with their addresses.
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
    // Whoever asks only whether something is there may be told that it isn't.
    const isQuestion = response.request().method() === 'HEAD' && response.status() === 404
    if (response.status() >= worstStatus && !isGuest && !isQuestion) {
      complaints.push(`${response.status()} ${response.request().method()} ${pathname}`)
    }
  })
  return complaints
}

import type { Page } from 'playwright-core'

/** Errors that are expected: browsers cancel requests when a page is left, and some tests cut the connection. */
const expectedFailures = ['net::ERR_ABORTED', 'net::ERR_INTERNET_DISCONNECTED']

/** Collects console errors, failed requests, and responses with a status of at least `minErrorStatus`. */
export function collectPageErrors(page: Page, { minErrorStatus }: { minErrorStatus: number }): string[] {
  const errors: string[] = []
  page.on('console', message => {
    // Failed requests are reported below, with their address.
    if (message.type() === 'error' && !message.text().startsWith('Failed to load')) errors.push(message.text())
  })
  page.on('pageerror', error => errors.push(error.stack ?? String(error)))
  page.on('requestfailed', request => {
    const reason = request.failure()?.errorText ?? ''
    if (!expectedFailures.includes(reason)) errors.push(`${request.url()} failed`)
  })
  page.on('response', response => {
    const { pathname } = new URL(response.url())
    const status = response.status()
    const method = response.request().method()
    const isGuest = status === 401 && pathname === '/api/me'
    // A HEAD request only checks whether something exists.
    const isMissingFile = method === 'HEAD' && status === 404
    if (status >= minErrorStatus && !isGuest && !isMissingFile) errors.push(`${status} ${method} ${pathname}`)
  })
  return errors
}

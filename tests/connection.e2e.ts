/*
 * The connection is broken on purpose at various moments, and the tests check that the app catches
 * up once it works again. Requests are intercepted with page.route, and removing the routes plays
 * the part of the returning connection. The server's state is read with page.request, which shares
 * the cookies of the page but bypasses its routes.
 */
import type { Route } from 'playwright-core'
import { expect } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { goalYear } from '@/utils/reading/goals'
import { e2e } from './support/e2e'
import { addBook, findBook, signUp } from './support/reader'

/**
 * These two get through in the first two tests, so the app can start and know its reader before
 * the other requests fail.
 */
const startRequests = ['/api/me', '/api/version']
const isSentAfterStart = ({ pathname }: URL) => pathname.startsWith('/api/') && !startRequests.includes(pathname)

// Offline, a request fails outright. Behind a login page it succeeds with status 200, but brings
// HTML instead of the expected data, so checking the status alone wouldn't reveal the failure.
e2e.for<[string, string, (route: Route) => Promise<void>]>([
  ['offline', 'passenger', route => route.abort('internetdisconnected')],
  ['behind the login page of a hotel', 'hotel.guest', route =>
    route.fulfill({ contentType: 'text/html', body: '<h1>Free for our guests</h1>' })],
])('loads pages that were opened %s once the connection is back', async ([_, username, fail], { page }) => {
  const call = await signUp(page, username)
  const { id } = await addBook(call, 'Emma', { status: 'read', rating: 5, finishedOn: dayKey() })
  const { id: bookId } = await findBook(call, 'Emma')
  const pages = [
    ['/settings/privacy', 'Who sees my reviews'],
    [`/challenges/color/${id}`, 'What colour is the cover?'],
    [`/reading/${id}/finished`, 'How did you like it?'],
    [`/book/${bookId}`, 'Jane Austen'],
    ['/stamps/share', 'One stamp for every day'],
  ] as const
  for (const [path, text] of pages) {
    await page.route(isSentAfterStart, fail)
    await page.goto(path)
    await page.getByTestId('offline-banner').waitFor()
    // Makes sure that the text wasn't there already, so that its arrival below comes from the
    // restored connection.
    expect(await page.getByText(text).count(), path).toBe(0)
    // Requests may still be in a handler at this point, and their errors don't matter to the test.
    await page.unrouteAll({ behavior: 'ignoreErrors' })
    await page.getByText(text).first().waitFor()
  }
})

e2e('saves the onboarding answers later if the connection drops right after the sign-up', async ({ page }) => {
  await page.goto('/onboarding/goal')
  await page.getByText('40', { exact: true }).click()
  await page.getByTestId('goal-next').click()
  await page.getByTestId('notify-skip').click()
  await page.getByTestId('account-username').fill('commuter')
  await page.getByTestId('account-email').fill('commuter@reader.example')
  await page.getByTestId('account-password').fill('long enough')
  // The account itself is created, but the requests that would save the answers fail.
  await page.route(url => isSentAfterStart(url) && !url.pathname.endsWith('/register'), route => route.abort('internetdisconnected'))
  await page.keyboard.press('Enter')
  await page.getByTestId('import-skip').click()
  await page.waitForURL('/home')
  await page.unrouteAll({ behavior: 'ignoreErrors' })

  const load = async (path: string) => (await page.request.get(`/api${path}`, { headers: { 'X-Ruvo': '1' } })).json()
  // The goal of 40 has to arrive without another step by the reader, so the test polls for it.
  await expect.poll(() => load(`/goals/plan?year=${goalYear()}&today=${dayKey()}`)).toMatchObject({ booksPerYear: 40 })
  expect(await load('/me')).toMatchObject({ settings: { reminderEnabled: false } })
})

e2e('ends the sign-in session on the server later if the reader signs out offline', async ({ page }) => {
  await signUp(page, 'traveller')
  const isSignedIn = async () => (await page.request.get('/api/me')).ok()
  await page.goto('/settings')
  await page.getByText('traveller').waitFor()
  await page.route('**/api/**', route => route.abort('internetdisconnected'))
  await page.getByRole('button', { name: 'Sign out' }).click()
  await page.waitForURL('/welcome')
  // The page shows the reader as signed out, but the server hasn't heard of it yet.
  expect(await isSignedIn()).toBe(true)
  await page.unroute('**/api/**')
  await expect.poll(isSignedIn).toBe(false)
})

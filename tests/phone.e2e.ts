/*
 * Drives the app in a browser page with a simulated phone around it, and checks when the reminders
 * of a running reading session are scheduled, cancelled and followed. Each test begins with
 * startSession, which prepares the phone, signs up a reader, adds a book and starts its session
 * through the login and home pages. The tests then leave, restart or reopen the app through the
 * returned phone, and compare its reminders or the page's address with the expected outcome.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Page, Route } from 'playwright-core'
import { expect } from 'vitest'
import { e2e } from './support/e2e'
import { simulatePhone } from './support/phone'
import { addBook, signUp } from './support/reader'

/** Signs in a new reader in the phone app, and starts a reading session. */
async function startSession(page: Page, username: string) {
  const phone = await simulatePhone(page)
  const call = await signUp(page, username)
  const { id } = await addBook(call, 'Emma', { status: 'reading' })
  const sessionPath = `/reading/${id}/session`

  await page.goto('/login')
  await page.getByTestId('login-login').fill(username)
  await page.getByTestId('login-password').fill('reads a lot')
  await page.keyboard.press('Enter')
  await page.getByTestId('home-book').locator(`[href="${sessionPath}"]`).click()
  await page.getByText('Started on p. ').waitFor()

  // Polls instead of reading once, because the reminders may change a moment after the phone call
  // that causes it.
  const expectReminders = (count: number) => expect.poll(() => phone.reminders.size).toBe(count)
  return { phone, call, sessionPath, expectReminders }
}

/**
 * Fails the request at network level, as a lost connection does, so the app gets no HTTP status to
 * act on.
 */
const failOffline = (route: Route) => route.abort('internetdisconnected')

e2e('reminds the reader of a running session after they leave the app with the back button', async ({ page }) => {
  const { phone, sessionPath, expectReminders } = await startSession(page, 'phone.back')
  await page.getByRole('button', { name: 'Back' }).click()
  await page.waitForURL('/home')
  await phone.pressBack()
  await expectReminders(3)
  await phone.returnFromReminder()
  await page.waitForURL(sessionPath)
  await expectReminders(0)
})

e2e('cancels reminders if the system ended the app before the reader returned', async ({ page }) => {
  const { phone, expectReminders } = await startSession(page, 'phone.ended')
  await phone.leaveApp()
  await expectReminders(3)
  await phone.restartApp()
  await expectReminders(0)
})

e2e('schedules reminders even if the reader\'s account hasn\'t loaded', async ({ page }) => {
  const { phone, expectReminders } = await startSession(page, 'phone.offline')
  await page.route('**/api/**', failOffline)
  await phone.restartApp()
  await page.getByTestId('launch-error').waitFor()
  await phone.leaveApp()
  await expectReminders(3)

  // The connection returns while the reader is still away. The app then loads the account on its
  // own, and that load must not cancel the three reminders as a real return would.
  await page.unroute('**/api/**')
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  await page.getByTestId('home-book').waitFor()
  expect(phone.reminders.size, 'reminders remain if the app reloads in the background').toBe(3)
})

e2e.for<[string, string, (route: Route) => Promise<void>]>([
  ['offline', 'phone.tunnel', failOffline],
  ['while the server is slow', 'phone.slow', async route => { await wait(1000); await route.continue() }],
])('opens the running session if a tap on its reminder starts the app %s', async ([_, username, handleAccountRequest], { page }) => {
  const { phone, sessionPath, expectReminders } = await startSession(page, username)
  await phone.leaveApp()
  await expectReminders(3)
  // With a limit of one, the handler spoils the first account request and lets later ones through,
  // so the app can still reach the session.
  await page.route('**/api/me', handleAccountRequest, { times: 1 })
  await phone.restartAppFromReminder()
  await page.waitForURL(sessionPath)
})

e2e('ignores a repeated tap on a reminder whose session has ended', async ({ page }) => {
  const { phone, call, sessionPath, expectReminders } = await startSession(page, 'phone.repeat')
  await phone.leaveApp()
  await expectReminders(3)
  await phone.restartAppFromReminder()
  await page.waitForURL(sessionPath)
  await page.getByTestId('session-stop').click()
  await page.getByTestId('session-done').click()
  await page.waitForURL('/home')
  const { id: otherId } = await addBook(call, 'Wuthering Heights', { status: 'reading' })
  await page.goto(`/reading/${otherId}/session`)
  await page.getByText('Started on p. ').waitFor()

  await phone.restartApp()
  await page.getByTestId('home-book').first().waitFor()
  // No event tells that a redirect did not happen, so this leaves half a second for a wrong one
  // before the address is checked.
  await page.waitForTimeout(500)
  expect(new URL(page.url()).pathname).toBe('/home')
})

/*
 * Checks that the minutes of a reading session are counted once and for the right day, whatever
 * happens between stopping the timer and confirming the summary. A table of cases describes how a
 * session ends, and one shared test runs each of them and compares the totals on the server and
 * the keys left in local storage. The other tests cover the way back to a running timer, a timer
 * that ran overnight, and a session held offline. They control the page's clock, which is
 * installed before the app opens the session, so that minutes pass at once.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

/** A time yesterday evening, since the server refuses days in the future. */
function lastEvening(hours: number, minutes = 0) {
  const date = new Date()
  // A day of 0 rolls over to the last day of the month before, so this also works on the first: 1
  // March becomes the last day of February.
  date.setDate(date.getDate() - 1)
  date.setHours(hours, minutes, 0, 0)
  return date
}

/** Signs up a reader with a book on the shelf "reading". */
async function startBook(page: Page, username: string) {
  const call = await signUp(page, username)
  const { id } = await addBook(call, 'Wuthering Heights', { status: 'reading' })
  return { call, id }
}

async function readFor(page: Page, minutes: number) {
  // The timer must be running before the clock jumps, or the minutes would pass before the session
  // starts and not be counted.
  await page.getByText('Started on p. ').waitFor()
  await page.clock.fastForward(minutes * 60_000)
}
const stopSession = (page: Page) => page.getByTestId('session-stop').click()
const confirmSummary = (page: Page) => page.getByTestId('session-done').click()

async function enterPage(page: Page, number: string) {
  await page.getByTestId('end-page').fill(number)
  // Leaves the field, so that the number is entered before the next step, as when a reader taps
  // elsewhere.
  await page.getByTestId('end-page').blur()
}

/** Lets requests reach the server but drops the responses, until the returned function is called. */
async function dropResponses(page: Page) {
  const sessions = '**/api/sessions'
  await page.route(sessions, async route => {
    // Sends the real request first, so the server stores the session while the page sees a lost
    // connection. When the app sends it again, the server must not count it twice.
    await route.fetch()
    await route.abort('internetdisconnected')
  })
  return () => page.unroute(sessions)
}

interface SessionCase {
  /**
   * Defaults to nine in the evening, which leaves enough time for the session to end before
   * midnight.
   */
  startsAt?: Date
  /** Ends a session that has lasted twelve minutes. */
  end: (page: Page) => Promise<unknown>
  /**
   * The total expected on the server, 12 by default. Cases with a second session of five minutes
   * expect 17.
   */
  minutes?: number
  /**
   * The page expected on the server. It defaults to 0 for cases in which no page is entered.
   */
  progressPage?: number
}

const cases: [string, SessionCase][] = [
  ['the reader enters another page', { end: async page => {
    await stopSession(page)
    await enterPage(page, '62')
    await confirmSummary(page)
  }, progressPage: 62 }],
  ['the reader presses the stop button twice', { end: async page => {
    const button = await page.getByTestId('session-stop').boundingBox()
    await stopSession(page)
    await page.getByTestId('session-summary').waitFor()
    // Clicks the place on the screen, not the button, which may be gone by now. The second press
    // lands on whatever the summary shows there, and must not confirm or change anything.
    if (button) await page.mouse.click(button.x + button.width / 2, button.y + button.height / 2)
    await confirmSummary(page)
  } }],
  ['the responses are lost', { end: async page => {
    const stopDropping = await dropResponses(page)
    await stopSession(page)
    await enterPage(page, '62')
    await confirmSummary(page)
    await page.getByText('Your session is kept on this device.').waitFor()
    await stopDropping()
    await page.waitForURL('/home')
    // Loads the app again after the entry was sent a second time, so that anything still kept on
    // the device would show up in the totals.
    await page.reload()
  }, progressPage: 62 }],
  ['the summary is reloaded', { end: async page => {
    await stopSession(page)
    await page.getByTestId('session-summary').waitFor()
    await page.reload()
    await enterPage(page, '50')
    await confirmSummary(page)
  }, progressPage: 50 }],
  ['the summary is reloaded after an entered page was sent late', { end: async page => {
    await page.context().setOffline(true)
    await stopSession(page)
    await enterPage(page, '62')
    // The choice is made but not confirmed before the reload. The expected page is 62, so the book
    // may not be finished by this press alone.
    await page.getByRole('button', { name: 'I finished the book' }).click()
    await page.context().setOffline(false)
    // The entry is kept under a key that contains "unsent". Once that key is gone, the server has
    // the page, and the reload tests whether the summary still knows it.
    await expect.poll(() => page.evaluate('Object.keys(localStorage).join()')).not.toContain('unsent')
    await page.reload()
    await confirmSummary(page)
  }, progressPage: 62 }],
  ['loading the reader fails after a reload', { end: async page => {
    await page.route('**/api/me', route => route.abort('internetdisconnected'), { times: 1 })
    await page.reload()
    await page.getByTestId('launch-error').getByRole('button').click()
    await stopSession(page)
    await confirmSummary(page)
  } }],
  ['the page is reloaded before the server responds', { end: async page => {
    // The first request gets no answer, and the reload drops it. The app has to send the session
    // again from what it stored on the device.
    await page.route('**/api/sessions', () => {}, { times: 1 })
    await stopSession(page)
    await page.waitForURL('**/session-done')
    await page.reload()
    await confirmSummary(page)
  } }],
  ['the summary is reloaded during another session in a second window', { end: async page => {
    await stopSession(page)
    await page.getByTestId('session-summary').waitFor()
    const other = await page.context().newPage()
    // Turns the address of the summary into that of the timer, which starts a new session for the
    // same book in the second window.
    await other.goto(page.url().replace('-done', ''))
    // The clock belongs to the browser context, so both windows share it and this jump moves the
    // time in each of them.
    await readFor(other, 5)
    await page.reload()
    // After the reload, the first window has to show the running session instead of the summary of
    // the earlier one. The totals are 12 + 5 = 17 minutes.
    await page.getByTestId('session-clock').waitFor()
    await stopSession(other)
    await confirmSummary(other)
  }, minutes: 17 }],
  ['the reader enters the page after midnight', { startsAt: lastEvening(23, 45), end: async page => {
    await stopSession(page)
    await page.getByTestId('session-summary').waitFor()
    await page.clock.fastForward(3_600_000)
    await enterPage(page, '62')
    await confirmSummary(page)
  }, progressPage: 62 }],
  ['the connection returns while the summary is open', { end: async page => {
    await page.context().setOffline(true)
    await stopSession(page)
    const summary = page.getByText('12 minutes read · 8 more minutes to your stamp')
    await summary.waitFor()
    await page.context().setOffline(false)
    await expect.poll(() => page.evaluate('Object.keys(localStorage).join()')).not.toContain('unsent')
    // Sending the session in the background must not close or redraw the summary while the reader
    // is looking at it.
    expect(await summary.isVisible()).toBe(true)
    await confirmSummary(page)
  } }],
  ['a second window also stops it', { end: async page => {
    const other = await page.context().newPage()
    await other.goto(page.url())
    await other.getByText('Started on p. ').waitFor()
    await stopSession(page)
    await enterPage(page, '62')
    // Holds the confirmation until the second window has stopped the same session, so that two
    // endings compete. The page entered here must win, and the 12 minutes must count once.
    await page.route('**/api/sessions', async route => {
      await stopSession(other)
      await route.continue()
    }, { times: 1 })
    await confirmSummary(page)
  }, progressPage: 62 }],
  ['the reader goes back to an earlier page offline', { end: async page => {
    await stopSession(page)
    await enterPage(page, '62')
    // Blocks sessions but not progress, so page 45 reaches the server before the older session
    // with page 62. That late session may add its minutes, but must not move the position back to
    // 62.
    await page.route('**/api/sessions', route => route.abort('internetdisconnected'))
    await confirmSummary(page)
    await page.getByTestId('home-book').getByRole('link', { name: 'Wuthering Heights', exact: true }).click()
    await page.getByTestId('page-input').fill('45')
    await page.getByTestId('save-progress').click()
    await page.waitForURL('/home')
    await page.unroute('**/api/sessions')
  }, progressPage: 45 }],
  ['it ended offline and is followed by another one', { end: async page => {
    await page.context().setOffline(true)
    await stopSession(page)
    await page.getByTestId('session-summary').waitFor()
    await page.getByRole('button', { name: 'Back' }).click()
    // Going back from the summary leads to the timer, which starts another session while the first
    // is still unsent. Both have to arrive: 12 + 5 = 17 minutes.
    await readFor(page, 5)
    await page.context().setOffline(false)
    await stopSession(page)
    await confirmSummary(page)
  }, minutes: 17 }],
]

e2e.for(cases)('counts the minutes of a session only once if %s', async ([name, sessionCase], { page }) => {
  const { startsAt = lastEvening(21), end, minutes = 12, progressPage = 0 } = sessionCase
  // The position in the table makes the username unique, for example "session.0" for the first
  // case. It is looked up by name, so two cases with the same name would share a username and
  // clash.
  const { call, id } = await startBook(page, `session.${cases.findIndex(([otherName]) => otherName === name)}`)
  await page.clock.install({ time: startsAt })
  await page.goto(`/reading/${id}/session`)
  await readFor(page, 12)
  await end(page)
  await page.waitForURL('/home')

  await expect.poll(async () => {
    // Asks for yesterday, the day on which the clock was set, and not for the real date of the
    // test run.
    const { today } = await call('GET', `/home?date=${dayKey(lastEvening(21))}`)
    const book = await call('GET', `/library/${id}`)
    // An empty list shows that nothing is waiting to be sent, so the totals can't still grow after
    // the comparison.
    const storedKeys = await page.evaluate('Object.keys(localStorage).filter(key => /session|unsent/.test(key))')
    return [today.minutes, book.minutesTotal, book.progressPage, storedKeys]
  }).toEqual([minutes, minutes, progressPage, []])
})

e2e('returns from the summary of an earlier session to the running timer', async ({ page }) => {
  const { id } = await startBook(page, 'sumreader')
  await page.clock.install({ time: lastEvening(22) })
  await page.goto(`/reading/${id}/session`)
  await readFor(page, 12)
  await stopSession(page)
  await page.getByTestId('badge-news').getByRole('link').click()
  await page.getByRole('dialog').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByTestId('nav-home').click()
  await page.getByTestId('home-book').locator(`[href="/reading/${id}/session"]`).click()
  await readFor(page, 5)
  // Goes back through the visited pages in reverse. The last step must open the timer, and not the
  // summary of the session that ended before the visit to the challenges.
  for (const path of ['/home', '/challenges', `/reading/${id}/session`]) {
    await page.goBack()
    await page.waitForURL(path)
  }
  // The clock shows the five minutes of the second session. A value from 12 on would mean that the
  // first one was continued.
  await page.getByTestId('session-clock').getByText(/^05:/).waitFor()
})

e2e('counts the minutes that the reader enters if the timer ran overnight', async ({ page }) => {
  const { call, id } = await startBook(page, 'sleeper')
  await page.clock.install({ time: lastEvening(22) })
  await page.goto(`/reading/${id}/session`)
  await readFor(page, 12)
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByTestId('home-book').getByText(/^12:\d\d$/).waitFor()
  await page.clock.fastForward(9 * 3_600_000)
  await page.getByRole('link', { name: 'Your reading session for Wuthering Heights' }).click()
  await stopSession(page)
  // The timer ran for 9 hours and 12 minutes, from 22:00 to 07:12. The summary must not take that
  // as reading time, and suggests 20 minutes instead.
  await page.getByText('20 minutes read').waitFor()

  await page.getByRole('button', { name: 'Back' }).click()
  await page.waitForURL('/home')
  await page.getByTestId('home-book').getByText('How long did you read?').waitFor()
  await page.getByRole('link', { name: 'How long did you read Wuthering Heights?' }).click()
  await page.waitForURL(`/reading/${id}/session-done`)
  await page.goBack()
  // While the question is open, the book's own link has to lead to it too, since the minutes typed
  // next are confirmed in the summary.
  await page.getByTestId('home-book').getByRole('link', { name: 'Wuthering Heights', exact: true }).click()
  await page.getByTestId('minutes-input').fill('25')
  await page.getByTestId('minutes-input').blur()
  await page.getByText('25 minutes read').waitFor()
  expect(await call('GET', `/library/${id}`), 'no minutes are sent before the reader confirms them').toMatchObject({ minutesTotal: 0 })
  await confirmSummary(page)
  await page.waitForURL('/home')
  expect(await call('GET', `/library/${id}`)).toMatchObject({ minutesTotal: 25 })
  // Asks for the evening on which the timer started, although the reader answers the next morning.
  // The 25 minutes are more than the 20 that a stamp takes.
  const { today } = await call('GET', `/home?date=${dayKey(lastEvening(22))}`)
  expect(today, 'the minutes count for the evening on which they were read').toMatchObject({ minutes: 25, stamped: true })
})

e2e('counts the minutes of a session that was started and ended offline', async ({ page }) => {
  const { id } = await startBook(page, 'tunnel')
  await page.clock.install({ time: lastEvening(21) })
  // The code of the summary is a separate download, and has to arrive while there is a connection.
  // The listener is set before the page opens, so that an early download isn't overlooked.
  const summaryCodeLoaded = page.waitForEvent('requestfinished', request => request.url().includes('SummaryPage'))
  await page.goto('/home')
  await summaryCodeLoaded
  await page.context().setOffline(true)
  const openFromHome = (sheet: string) => page.getByTestId('home-book').locator(`[href="/reading/${id}/${sheet}"]`).click()
  // Opens the progress page offline as well, and then returns home to start the session from
  // there.
  await openFromHome('progress')
  await page.getByText('Where are you now?').waitFor()
  await page.goBack()
  await openFromHome('session')
  await readFor(page, 12)
  await stopSession(page)
  // The summary has to work out both numbers without the server: 12 minutes read, and 20 - 12 = 8
  // to go.
  await page.getByText('12 minutes read · 8 more minutes to your stamp').waitFor()
})

import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

/** A time yesterday evening, since the server refuses days in the future. */
function lastEvening(hours: number, minutes = 0) {
  const date = new Date()
  date.setDate(date.getDate() - 1)
  date.setHours(hours, minutes, 0, 0)
  return date
}

/** Signs up a reader with a book on the shelf "reading". */
async function openBook(page: Page, username: string) {
  const call = await signUp(page, username)
  const { id } = await addBook(call, 'Wuthering Heights', { status: 'reading' })
  return { call, id }
}

async function read(page: Page, minutes: number) {
  await page.getByText('Started on p. ').waitFor()
  await page.clock.fastForward(minutes * 60_000)
}
const stop = (page: Page) => page.getByTestId('session-stop').click()
const done = (page: Page) => page.getByTestId('session-done').click()

async function turnTo(page: Page, number: string) {
  await page.getByTestId('end-page').fill(number)
  await page.getByTestId('end-page').blur()
}

/** Lets requests reach the server but drops the responses, until the returned function is called. */
async function loseAnswers(page: Page) {
  const sessions = '**/api/sessions'
  await page.route(sessions, async route => {
    await route.fetch()
    await route.abort('internetdisconnected')
  })
  return () => page.unroute(sessions)
}

interface Case {
  name: string
  from?: Date
  evening: (page: Page) => Promise<unknown>
  minutes?: number
  progressPage?: number
}

const cases: Case[] = [
  { name: 'stopped on another page', evening: async page => {
    await stop(page)
    await turnTo(page, '62')
    await done(page)
  }, progressPage: 62 },
  { name: 'stopped with a press too many', evening: async page => {
    const button = await page.getByTestId('session-stop').boundingBox()
    await stop(page)
    await page.getByTestId('session-summary').waitFor()
    if (button) await page.mouse.click(button.x + button.width / 2, button.y + button.height / 2)
    await done(page)
  } },
  { name: 'the answers got lost', evening: async page => {
    const letThrough = await loseAnswers(page)
    await stop(page)
    await turnTo(page, '62')
    await done(page)
    await page.getByText('Your session is kept on this device.').waitFor()
    await letThrough()
    await page.waitForURL('/home')
    await page.reload()
  }, progressPage: 62 },
  { name: 'the summary opened again', evening: async page => {
    await stop(page)
    await page.getByTestId('session-summary').waitFor()
    await page.reload()
    await turnTo(page, '50')
    await done(page)
  }, progressPage: 50 },
  { name: 'the clock loaded anew while nobody can tell who reads', evening: async page => {
    await page.route('**/api/me', route => route.abort('internetdisconnected'), { times: 1 })
    await page.reload()
    await page.getByTestId('launch-error').getByRole('button').click()
    await stop(page)
    await done(page)
  } },
  { name: 'loaded anew before the server has answered', evening: async page => {
    await page.route('**/api/sessions', () => {}, { times: 1 })
    await stop(page)
    await page.waitForURL('**/session-done')
    await page.reload()
    await done(page)
  } },
  { name: 'an earlier sum loaded anew in another window', evening: async page => {
    await stop(page)
    await page.getByTestId('session-summary').waitFor()
    const other = await page.context().newPage()
    await other.goto(page.url().replace('-done', ''))
    await read(other, 5)
    await page.reload()
    await page.getByTestId('session-clock').waitFor()
    await stop(other)
    await done(other)
  }, minutes: 17 },
  { name: 'the page given after midnight', from: lastEvening(23, 45), evening: async page => {
    await stop(page)
    await page.getByTestId('session-summary').waitFor()
    await page.clock.fastForward(3_600_000)
    await turnTo(page, '62')
    await done(page)
  }, progressPage: 62 },
  { name: 'the connection returns under the sum', evening: async page => {
    await page.context().setOffline(true)
    await stop(page)
    const sum = page.getByText('12 minutes read · 8 more minutes to your stamp')
    await sum.waitFor()
    await page.context().setOffline(false)
    await expect.poll(() => page.evaluate('Object.keys(localStorage).join()')).not.toContain('unsent')
    expect(await sum.isVisible()).toBe(true)
    await done(page)
  } },
  { name: 'another window stops it, too', evening: async page => {
    const other = await page.context().newPage()
    await other.goto(page.url())
    await other.getByText('Started on p. ').waitFor()
    await stop(page)
    await turnTo(page, '62')
    await page.route('**/api/sessions', async route => {
      await stop(other)
      await route.continue()
    }, { times: 1 })
    await done(page)
  }, progressPage: 62 },
  { name: 'its page put back on a dead line', evening: async page => {
    await stop(page)
    await turnTo(page, '62')
    await page.route('**/api/sessions', route => route.abort('internetdisconnected'))
    await done(page)
    await page.getByTestId('home-book').getByRole('link', { name: 'Wuthering Heights', exact: true }).click()
    await page.getByTestId('page-input').fill('45')
    await page.getByTestId('save-progress').click()
    await page.waitForURL('/home')
    await page.unroute('**/api/sessions')
  }, progressPage: 45 },
  { name: 'two sessions, the first without a connection', evening: async page => {
    await page.context().setOffline(true)
    await stop(page)
    await page.getByTestId('session-summary').waitFor()
    await page.getByRole('button', { name: 'Back' }).click()
    await read(page, 5)
    await page.context().setOffline(false)
    await stop(page)
    await done(page)
  }, minutes: 17 },
]

e2e.for(cases)('counts minutes once: $name', async ({ name, from, evening, minutes = 12, progressPage = 0 }, { page }) => {
  const { call, id } = await openBook(page, `session.${cases.findIndex(each => each.name === name)}`)
  await page.clock.install({ time: from ?? lastEvening(21) })
  await page.goto(`/reading/${id}/session`)
  await read(page, 12)
  await evening(page)
  await page.waitForURL('/home')

  await expect.poll(async () => {
    const { today } = await call('GET', `/home?date=${dayKey(lastEvening(21))}`)
    const book = await call('GET', `/library/${id}`)
    const kept = await page.evaluate('Object.keys(localStorage).filter(key => /session|unsent/.test(key))')
    return [today.minutes, book.minutesTotal, book.progressPage, kept]
  }).toEqual([minutes, minutes, progressPage, []])
})

e2e('leads back from the summary of an earlier session to the running timer', async ({ page }) => {
  const { id } = await openBook(page, 'sumreader')
  await page.clock.install({ time: lastEvening(22) })
  await page.goto(`/reading/${id}/session`)
  await read(page, 12)
  await stop(page)
  await page.getByTestId('badge-news').getByRole('link').click()
  await page.getByRole('dialog').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByTestId('nav-home').click()
  await page.getByTestId('home-book').locator(`[href="/reading/${id}/session"]`).click()
  await read(page, 5)
  for (const path of ['/home', '/challenges', `/reading/${id}/session`]) {
    await page.goBack()
    await page.waitForURL(path)
  }
  await page.getByTestId('session-clock').getByText(/^05:/).waitFor()
})

e2e('counts the minutes that the reader enters if the timer ran overnight', async ({ page }) => {
  const { call, id } = await openBook(page, 'sleeper')
  await page.clock.install({ time: lastEvening(22) })
  await page.goto(`/reading/${id}/session`)
  await read(page, 12)
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByTestId('home-book').getByText(/^12:\d\d$/).waitFor()
  await page.clock.fastForward(9 * 3_600_000)
  await page.getByRole('link', { name: 'Your reading session for Wuthering Heights' }).click()
  await stop(page)
  await page.getByText('20 minutes read').waitFor()

  await page.goto('/home')
  await page.getByRole('link', { name: 'How long did you read Wuthering Heights?' }).click()
  await page.getByTestId('minutes-input').fill('25')
  await page.getByTestId('minutes-input').blur()
  await page.getByText('25 minutes read').waitFor()
  expect(await call('GET', `/library/${id}`), 'nothing was sent').toMatchObject({ minutesTotal: 0 })
  await done(page)
  await page.waitForURL('/home')
  expect(await call('GET', `/library/${id}`)).toMatchObject({ minutesTotal: 25 })
  const { today } = await call('GET', `/home?date=${dayKey(lastEvening(22))}`)
  expect(today, 'they belong to the evening on which they were read').toMatchObject({ minutes: 25, stamped: true })
})

e2e('counts the minutes of a session that was started and ended offline', async ({ page }) => {
  const { id } = await openBook(page, 'tunnel')
  await page.clock.install({ time: lastEvening(21) })
  const code = page.waitForEvent('requestfinished', request => request.url().includes('SummaryPage'))
  await page.goto('/home')
  await code
  await page.context().setOffline(true)
  const open = (sheet: string) => page.getByTestId('home-book').locator(`[href="/reading/${id}/${sheet}"]`).click()
  await open('progress')
  await page.getByText('Where are you now?').waitFor()
  await page.goBack()
  await open('session')
  await read(page, 12)
  await stop(page)
  await page.getByText('12 minutes read · 8 more minutes to your stamp').waitFor()
})

/*
 * Tests the home page: which books and blocks it shows and in what order, how it loads, and what
 * it does when the day or year changes. Choices made in the lists are checked on home itself or
 * through the API. The later tests take over the browser's clock, which has to be installed before
 * the page opens, and then jump ahead instead of waiting. Promises for responses and events are
 * made before the step that causes them, because they would otherwise miss a quick one.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { addDays, dayKey, parseDayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

const titles = (page: Page) => page.getByTestId('home-book').getByRole('heading').allTextContents()

e2e('starts a reading session from the home page, where the reader can choose which books to show', async ({ page }) => {
  const call = await signUp(page, 'homebody')
  await page.goto('/home')
  await page.getByRole('link', { name: 'Find a book' }).click()
  await page.waitForURL('/search')

  const emma = await addBook(call, 'Emma', { status: 'reading' })
  await page.goto('/home')
  await page.getByRole('link', { name: 'Start reading session' }).click()
  await page.waitForURL(`/reading/${emma.id}/session`)
  // Discard the session, since home shows a book with a running session first.
  await page.evaluate(`localStorage.removeItem('ruvo.session.${emma.id}')`)

  await addBook(call, 'Dracula', { status: 'reading' })
  await page.goto('/home')
  await page.getByTestId('home-choose').click()
  for (const title of ['Emma', 'Dracula']) {
    const box = page.getByRole('checkbox', { name: `${title} on Home` })
    // The book that home has chosen is already ticked. Ticking it again makes it the reader's choice.
    await box.press('Enter')
    // The choice is saved in the background, so poll until the server has it: one book after Emma,
    // two after Dracula.
    await expect.poll(() => call('GET', '/home/books').then(({ chosen }) => chosen.length)).toBe(title === 'Emma' ? 1 : 2)
    // The list changes after a tick, but the focus must stay on the same box for readers who use
    // the keyboard.
    expect(await box.evaluate('document.activeElement.ariaLabel')).toBe(`${title} on Home`)
  }
  // A drag that is too quick to lift a book doesn't untick it either.
  const emmaBox = await page.getByRole('checkbox', { name: 'Emma on Home' }).boundingBox()
  if (!emmaBox) throw new Error('The book is not in the list.')
  // The pointer goes down beside the checkbox, on the row of Emma, and moves 30 pixels without a
  // pause.
  await page.mouse.move(emmaBox.x - 50, emmaBox.y + 10)
  await page.mouse.down()
  await page.mouse.move(emmaBox.x - 50, emmaBox.y + 40)
  await page.mouse.up()
  // Emma was chosen first, so one step up puts Dracula before it.
  await page.getByRole('button', { name: 'Move Dracula' }).press('ArrowUp')
  await page.getByTestId('home-books-done').click()
  await expect.poll(() => titles(page)).toEqual(['Dracula', 'Emma'])
  await page.getByTestId('home-book').last().getByRole('link', { name: 'Emma', exact: true }).click()
  await page.waitForURL(`/reading/${emma.id}/progress`)
})

e2e('doesn\'t shift the layout of home while its parts load, and requests each part once', async ({ page }) => {
  const call = await signUp(page, 'patient')
  await addBook(call, 'Emma', { status: 'reading' })
  // Each part of home has a counter and a function that lets its held requests go.
  const parts: { requestCount: number, release: () => void }[] = []
  for (const path of ['home?date', 'social/overview']) {
    const part = { requestCount: 0, release: () => {} }
    // The function passed to `Promise` runs at once, so `release` is the real one before any
    // request can arrive.
    const released = new Promise<void>(resolve => { part.release = resolve })
    await page.route(`**/api/${path}*`, async route => {
      // Counted before the wait, so a second request is noticed even while the first is held back.
      // After the release, requests pass without delay.
      part.requestCount++
      await released
      await route.continue()
    })
    parts.push(part)
  }
  // When live events start, the page refetches once.
  await page.route('**/api/social/stream', route => route.fulfill({ status: 204 }))

  // The launch screen goes after three seconds, but a busy machine may need longer to load the page.
  await page.clock.install()
  // With the clock paused, the timer of the launch screen can't run out while the page loads.
  // `runFor` then fires the timers of four seconds, which covers the three.
  await page.clock.pauseAt(Date.now() + 1000)
  await page.goto('/home')
  // It only has to be in the document, since the launch screen may still cover it.
  await page.locator('.home').waitFor({ state: 'attached' })
  await page.clock.runFor(4000)
  await page.clock.resume()
  await page.locator('#l0').waitFor({ state: 'detached' })
  const panelTop = async () => (await page.locator('.home > .panel').boundingBox())?.y
  const topBefore = await panelTop()
  for (const { release } of parts) {
    const finished = page.waitForEvent('requestfinished')
    release()
    await finished
    await page.getByTestId('home-recap').waitFor()
    // Compared after each release, so a shift caused by either part is noticed.
    expect(await panelTop()).toBe(topBefore)
  }
  expect(parts.map(({ requestCount }) => requestCount)).toEqual([1, 1])
})

e2e('shows the blocks of home in the order that the reader has chosen', async ({ page }) => {
  await signUp(page, 'mover')
  await page.goto('/home')
  await page.getByTestId('home-customize').click()
  const rows = page.getByTestId('customize-blocks').getByRole('listitem')
  const handle = page.getByRole('button', { name: 'Move Your day' })
  await handle.press('ArrowUp')
  // The row has moved in the list, but its handle must keep the focus for the next key press.
  expect(await handle.evaluate('document.activeElement.ariaLabel')).toBe('Move Your day')

  const from = await handle.boundingBox()
  const to = await rows.first().boundingBox()
  if (!from || !to) throw new Error('The rows are not on the page.')
  // A short press doesn't drag the row.
  await page.mouse.move(to.x + 150, to.y + 20)
  await page.mouse.down()
  await page.mouse.move(5, 5)
  await page.mouse.up()
  // Gives a row that is lifted late, after the mouse button is up, the time to show itself.
  await page.waitForTimeout(300)
  expect(await rows.and(page.locator('.lifted')).count()).toBe(0)

  await page.mouse.move(from.x + 20, from.y + 20)
  await page.mouse.down()
  // Moves in four steps, because a drag needs movement on the way and not just an end point.
  await page.mouse.move(from.x + 20, to.y, { steps: 4 })
  await page.mouse.up()
  await rows.first().getByText('Your day').waitFor()
  await page.getByRole('switch', { name: 'Show Continue reading' }).click()
  // Home is opened next, and leaving the page before the response could cut off the save.
  const saved = page.waitForResponse(/\/me\/settings$/)
  await page.getByRole('switch', { name: 'Date' }).click()
  await saved

  await page.goto('/home')
  const recap = await page.getByTestId('home-recap').boundingBox()
  const today = await page.getByTestId('home-today').boundingBox()
  // If the block were missing, the limit of 0 would make the check fail instead of letting it
  // through.
  expect(recap?.y).toBeLessThan(today?.y ?? 0)
  expect(await page.getByTestId('home-empty').or(page.getByTestId('home-date')).count()).toBe(0)
})

e2e('shows the new day on home if the page stays open over midnight', async ({ page }) => {
  await signUp(page, 'nightowl')
  const today = dayKey()
  // The browser starts ten minutes before the midnight at which the real today began. Eleven
  // minutes later it is 00:01 there, and the day that the page requests is the real one.
  await page.clock.install({ time: parseDayKey(today).getTime() - 10 * 60_000 })
  await page.goto('/home')
  await page.getByTestId('home-today').waitFor()
  const before = await page.getByTestId('home-date').textContent()

  const morning = page.waitForResponse(response => response.url().endsWith(`/home?date=${today}`))
  await page.clock.fastForward(11 * 60_000)
  expect((await morning).ok()).toBe(true)
  expect(await page.getByTestId('home-date').textContent()).not.toBe(before)
  await page.getByRole('heading', { name: 'Hello, nightowl' }).waitFor()

  await page.context().setOffline(true)
  // The page has to know that it is offline before the clock jumps, so that the next day begins
  // without a connection. The missed request must follow when the connection is back.
  await page.getByTestId('offline-banner').waitFor()
  await page.clock.fastForward(25 * 60 * 60_000) // The day on which summer time ends has 25 hours.
  const online = page.waitForResponse(response => response.url().endsWith(`/home?date=${addDays(today, 1)}`))
  await page.context().setOffline(false)
  expect((await online).ok()).toBe(true)
})

e2e('counts the books of the new year if the profile stays open over New Year', async ({ page }) => {
  const call = await signUp(page, 'reveller')
  const year = new Date().getFullYear()
  await addBook(call, 'Emma', { status: 'read', finishedOn: `${year - 1}-12-30` })
  // Months count from zero, so 11 is December: ten minutes before the year in which the test runs.
  await page.clock.install({ time: new Date(year - 1, 11, 31, 23, 50) })
  await page.goto('/profile')
  const books = page.getByTestId('profile-stat-0')
  await books.waitFor()
  // `textContent` joins the label and the number without a space, so the last 1 is the count of
  // books. In the new year it is 0, with the label in the plural.
  expect(await books.textContent()).toBe(`book in ${year - 1}1`)
  await page.clock.fastForward(11 * 60_000)
  await expect.poll(() => books.textContent()).toBe(`books in ${year}0`)
})

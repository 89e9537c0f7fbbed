/*
 * Tests the daily goal, the rule for earning a stamp and the buttons that set goals. The first two
 * tests start from the same twelve minutes and nine pages read today, and then move the threshold
 * instead of reading more. The stamp and the streak therefore have to be worked out again from
 * progress that is already stored.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

const today = dayKey()

/** Signs up a reader with twelve minutes of reading today. */
async function readABit(page: Page, username: string) {
  const call = await signUp(page, username)
  const { id } = await addBook(call, 'Wuthering Heights', { status: 'reading' })
  await call('POST', `/library/${id}/progress`, { page: 9, minutes: 12, localDate: today })
  return { call, id }
}

e2e('shows the stamp of the day everywhere after the daily goal was lowered', async ({ page }) => {
  const { call, id } = await readABit(page, 'goals')
  await page.setViewportSize({ width: 820, height: 1180 })
  await page.goto('/home')
  // Twelve minutes are stored, so eight are missing from a goal of 20. With the goal of 10 chosen
  // below, the same twelve are enough.
  await page.getByText('8 minutes to your stamp').waitFor()

  await page.getByRole('link', { name: 'Edit goals' }).click()
  await page.getByRole('tab', { name: '10 min' }).click()
  await page.getByRole('button', { name: 'More books' }).click()
  await page.getByRole('button', { name: 'More pages' }).click()
  // Pressed by key, while the buttons before it are clicked, so both ways have to count.
  await page.getByRole('button', { name: 'Fewer pages' }).press('Enter')
  await page.getByTestId('goals-save').click()

  await page.waitForURL('/home')
  await page.getByText('Your goals are saved.').waitFor()
  await page.getByText('Today\'s stamp is in').waitFor()
  await page.getByRole('img', { name: '12 of 10 minutes read' }).waitFor()
  expect(await call('GET', `/goals/plan?today=${today}`))
    .toMatchObject({ booksPerYear: 24, dailyMinutes: 10, pagesPerWeek: 225 })

  await page.goto(`/reading/${id}/session`)
  await page.getByText('of 10 min daily goal').waitFor()
  await page.getByTestId('session-stop').click()
  await page.getByText('day 1 in a row').waitFor()
  await page.goto('/streak')
  await page.getByTestId('streak-current').getByText('day in a row').waitFor()
  // The space after the 1 rules out numbers such as 12.
  expect(await page.getByTestId('streak-current').innerText()).toMatch(/^1\s/)
})

e2e('changes the stamp rule at once, and reverts it if saving fails', async ({ page }) => {
  const { call } = await readABit(page, 'streak')
  await page.goto('/streak')
  // The plural stands for a streak of 0, as twelve minutes don't reach the goal. With the rule of
  // one page, the nine pages earn today's stamp and the text turns into the singular "day in a
  // row", which isn't contained in the plural.
  await page.getByTestId('streak-current').getByText('days in a row').waitFor()
  await page.getByRole('tab', { name: '1 page' }).click()
  await page.getByTestId('streak-current').getByText('day in a row').waitFor()

  // Only the next request fails. Later ones get through, so the reminder below can be saved.
  await page.route('**/api/streak', route => route.abort('internetdisconnected'), { times: 1 })
  await page.getByRole('tab', { name: 'Every week' }).click()
  await page.getByText('No connection.').waitFor()
  expect(await page.getByRole('tab', { name: 'Every day' }).getAttribute('aria-selected')).toBe('true')

  // Reads the switch first, so the test doesn't depend on its default.
  const wasOn = await page.getByRole('switch', { name: 'Reminder' }).isChecked()
  await page.getByRole('switch', { name: 'Reminder' }).click()
  await expect.poll(() => call('GET', '/me/notifications')).toMatchObject({ reminderEnabled: !wasOn })

  await page.getByRole('button', { name: 'Back' }).click()
  await page.waitForURL('/challenges')
})

e2e('stops counting when the finger slides off the + button', async ({ page }) => {
  await signUp(page, 'slider')
  await page.goto('/goals')
  const books = page.getByTestId('goals-books')
  const plusIcon = page.getByRole('button', { name: 'More books' }).locator('svg')
  await page.locator('#l0').waitFor({ state: 'detached' })
  // `boundingBox()` gives null for an element that isn't visible, and `expect.fail` then ends the
  // test with a clear message.
  const { x, y, width, height } = await plusIcon.boundingBox() ?? expect.fail('There is no icon.')
  const finger = { x: x + width / 2, y: y + height / 2 }

  const countBefore = await books.innerText()
  const cdp = await page.context().newCDPSession(page)
  await cdp.send('Emulation.setTouchEmulationEnabled', { enabled: true })
  await cdp.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [finger] })
  // The finger stays down until the count has changed, which shows that the press has registered.
  await expect.poll(() => books.innerText()).not.toBe(countBefore)
  // The finger moves 90 pixels down but is never lifted, so only the slide can end the counting.
  // Touch events keep going to the element where the touch began, even when the finger has left
  // it.
  await cdp.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [{ ...finger, y: finger.y + 90 }] })

  const countAfterSlide = await books.innerText()
  await page.waitForTimeout(600)
  // If the button were still repeating, the count would have changed during the pause.
  expect(await books.innerText()).toBe(countAfterSlide)
})

/*
 * Follows a reader with one finished book through the year review, by button and by keyboard, then
 * opens the shareable monthly recap.
 */
import { expect } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

e2e('turns the pages of the year review, and saves one as an image', async ({ page }) => {
  const call = await signUp(page, 'looking.back')
  const [today, year] = [dayKey(), dayKey().slice(0, 4)]
  await addBook(call, 'Dracula', { status: 'read', startedOn: today, finishedOn: today })

  // `abcd` isn't a year, so the app has to redirect to the current one.
  await page.goto('/wrapped/abcd')
  await page.waitForURL(`**/wrapped/${year}`)
  await page.getByTestId('slide-intro').waitFor()
  await page.getByTestId('wrapped-next').click()
  await page.getByTestId('wrapped-books').getByText('1', { exact: true }).waitFor()
  // Starts waiting before the click, since a download that began earlier would be missed.
  const download = page.waitForEvent('download')
  await page.getByTestId('wrapped-share').click()
  expect((await download).suggestedFilename()).toBe(`ruvo-${year}-totals.png`)
  await page.keyboard.press('ArrowLeft')
  await page.getByTestId('slide-intro').waitFor()
  await page.keyboard.press('Escape')
  await page.waitForURL(/profile|home|abcd/)

  await page.goto('/recap/share?period=month')
  await page.getByTestId('share-preview').getByRole('img').waitFor()
})

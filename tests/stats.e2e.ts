/*
 * Checks the statistics with two books finished today, and then the turn of the year with none.
 * The first test narrows the numbers with a filter, carries it to another tab, clears it, and ends
 * with a comparison saved as an image. The second replaces the clock of the page to cross midnight
 * while the page stays open.
 */
import { expect } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

e2e('filters and compares the statistics, and saves a share image', async ({ page }) => {
  const call = await signUp(page, 'counting')
  const today = dayKey()
  const finished = { status: 'read', startedOn: today, finishedOn: today }
  await addBook(call, 'Dracula', finished)
  // Only this book is an audiobook, so the filter brings the count from 2 to 1.
  await addBook(call, 'Wuthering Heights', { ...finished, format: 'audio' })

  await page.goto('/stats')
  await page.getByTestId('stats-headline').getByText('Two books, one of them in one day.').waitFor()
  await page.getByTestId('stats-filter').click()
  await page.getByTestId('filter-count').getByText('2 books match this filter').waitFor()
  await page.getByTestId('filter-formats').click()
  await page.getByTestId('option-audio').click()
  await page.getByTestId('choice-done').click()
  await page.getByTestId('filter-count').getByText('1 book matches this filter').waitFor()
  await page.getByTestId('filter-show').click()
  await page.getByTestId('stats-headline').getByText('One book finished.').waitFor()

  // The filter also applies to the year until it is cleared.
  await page.getByRole('tab', { name: 'Year' }).click()
  await page.waitForURL('**/stats/year*')
  // The focus has to be on the tab Year after the change of address, and not be lost with the old
  // page.
  await page.locator('[role=tab]:focus').getByText('Year').waitFor()
  await page.getByTestId('stats-filter-note').getByText('Audiobook').waitFor()
  await page.getByTestId('stats-filter-clear').click()
  await page.getByTestId('stats-totals').getByText('2', { exact: true }).waitFor()

  // A comparison without chosen sides redirects to the page for choosing them.
  await page.goto('/stats/compare?kind=fiction')
  await page.waitForURL('/stats/pick?kind=fiction')
  // No side is chosen here, so the page has to offer a pair by itself.
  await page.getByTestId('pick-compare').click()
  await page.getByTestId('compare-cards').getByText('2 more').waitFor()
  await page.getByTestId('compare-share').click()
  await page.getByTestId('share-preview').getByRole('img').waitFor()
  const download = page.waitForEvent('download')
  await page.getByTestId('share-save').click()
  expect((await download).suggestedFilename()).toBe('ruvo-vergelijking-story.png')
})

e2e('updates the years to compare when the year changes', async ({ page }) => {
  await signUp(page, 'countdown')
  const year = new Date().getFullYear()
  // Months count from 0, so 11 is December. The clock starts at 23:50 on the last day of the
  // previous year, and 11 minutes later it is 00:01 in the real current year.
  await page.clock.install({ time: new Date(year - 1, 11, 31, 23, 50) })
  await page.goto('/stats/pick')
  const thisYear = (of: number) => page.getByText(new RegExp(`^This year\\s*${of} · 0 books$`))
  await thisYear(year - 1).waitFor()
  await page.clock.fastForward(11 * 60_000)
  await thisYear(year).waitFor()
})

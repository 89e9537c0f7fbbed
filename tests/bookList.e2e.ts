/*
 * Filters the list of books by format, then changes the sorting, decoration and skin of the
 * bookcase and reads the settings back from the server. The two books differ in format, so a
 * filter for one has to drop the other.
 */
import { expect } from 'vitest'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

e2e('filters the book list, and saves the settings of the bookcase', async ({ page }) => {
  const call = await signUp(page, 'lister')
  await addBook(call, 'Dracula', { status: 'read', finishedOn: '2026-01-05', format: 'audio' })
  await addBook(call, 'Emma', { status: 'read', finishedOn: '2026-01-05', format: 'paper' })

  await page.goto('/shelf/list')
  const rows = page.getByTestId('list-row')
  // Waits for the second row, so both books are there before the filter is used.
  await rows.nth(1).waitFor()
  await page.getByTestId('list-filter').click()
  await page.getByRole('button', { name: 'Audiobook' }).click()
  await page.getByRole('button', { name: 'Show 1' }).click()
  // `allTextContents` takes the rows as they are. An array with one entry also fails if Emma is
  // still listed.
  expect(await rows.allTextContents()).toEqual([expect.stringContaining('Dracula')])
  await page.getByRole('tab', { name: 'TBR 0' }).click()
  await page.getByText('No books on this shelf yet').waitFor()

  await page.goto('/shelf/edit')
  await page.getByTestId('sort-alpha').click()
  await page.getByRole('switch', { name: 'Objects and plants' }).click()
  await page.getByRole('link', { name: 'Bookcases' }).click()
  await page.getByTestId('skin-horror').click()
  // The message has to appear before the settings are requested, because the skin is the last
  // change to be saved.
  await page.getByText('Horror is now your bookcase').waitFor()
  expect(await call('GET', '/shelf/settings')).toMatchObject({ sort: 'alpha', showDecor: false, skin: 'horror' })

  await page.goto('/shelf')
  await page.getByLabel('Case 1 of 1', { exact: true }).waitFor() // Only cases sorted by date are called newest or oldest.
})

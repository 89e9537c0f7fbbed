/*
 * Checks badges and the images that readers can share of badges, seasons and reading goals. Each
 * test signs up its own reader and adds books through the API, then follows the pages up to the
 * saved image. Private shelves and private books still count for the reader, but must stay out of
 * what is shared.
 */
import { expect } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

e2e('marks a new badge, shows its levels, and saves its share image', async ({ page }) => {
  const call = await signUp(page, 'proud')
  await addBook(call, 'Emma', { status: 'read', finishedOn: dayKey() })
  await page.goto('/challenges/badges')

  const books = page.getByTestId('badge-books')
  await books.getByText('New · First book').waitFor()
  await page.getByRole('tab', { name: 'Almost' }).click()
  // The first badge is already earned, so it has to leave the tab of badges that are almost
  // reached.
  await books.waitFor({ state: 'detached' })
  await page.getByTestId('badge-pages').waitFor()
  await page.getByRole('tab', { name: 'Earned' }).click()
  await books.click()
  const sheet = page.getByRole('dialog', { name: 'Books' })
  // One finished book earns the first level. The next one needs 10, which leaves 9.
  await sheet.getByText('1 of 10 · 9 to go').waitFor()

  await sheet.getByTestId('badge-share').click()
  await page.getByRole('img', { name: 'Preview' }).waitFor()
  await page.getByTestId('share-all-levels').click()
  await page.getByRole('tab', { name: 'Square' }).click()
  // Starts listening before the click, since a download that begins at once would otherwise be
  // missed.
  const download = page.waitForEvent('download')
  await page.getByTestId('share-save').click()
  expect((await download).suggestedFilename()).toBe('ruvo-badge-books-square.png')

  await page.getByRole('button', { name: 'Back' }).click()
  // After the badge was opened, its card shows the progress instead of the mark for a new badge.
  await books.getByText('1 of 10').waitFor()

  await call('PATCH', '/me/privacy', { shelvesVisibility: 'private' })
  await page.goto('/challenges/badges?open=books')
  await sheet.getByRole('link', { name: 'Go to Privacy' }).waitFor()
  // `count()` doesn't wait. The link above has to appear first, or a sheet that is still loading
  // would pass with 0.
  expect(await sheet.getByTestId('badge-share').count()).toBe(0)
  // A badge that isn't earned has no share image either.
  await page.goto('/challenges/badges/marathon/share')
  await page.waitForURL('**/challenges/badges')
})

e2e('leaves private books out of the share images of a season and a reading goal', async ({ page }) => {
  const call = await signUp(page, 'discreet')
  const today = dayKey()
  await call('PUT', '/goals/plan', {
    year: Number(today.slice(0, 4)), booksPerYear: 12, dailyMinutes: 20, pagesPerWeek: null, today,
  })
  await addBook(call, 'Emma', { status: 'read', finishedOn: today })
  const { id } = await addBook(call, 'Dracula', { status: 'read', finishedOn: today })
  await call('PUT', `/library/${id}/private`, { private: true })

  await page.goto('/challenges/season')
  // The reader's own page counts both books, the private one included.
  await page.getByTestId('task-books').getByText('2 of 3').waitFor()
  await page.getByTestId('season-invite').waitFor()
  await page.getByTestId('season-share').click()
  await page.getByRole('img', { name: 'Preview' }).waitFor()
  expect(await page.getByTestId('share-covers').count()).toBe(0)
  const download = page.waitForEvent('download')
  await page.getByTestId('share-save').click()
  expect((await download).suggestedFilename()).toBe('ruvo-uitdaging-season-story.png')

  const { active } = await call('GET', `/challenges?today=${today}`)
  await page.goto(`/challenges/${active[0].id}/share`)
  const row = page.getByTestId('share-books-row')
  // Only Emma is chosen at the start. Dracula is listed as an image with a label instead of a
  // button, so it can't be added.
  await row.getByText('1 chosen').click()
  const books = page.getByTestId('share-books')
  await books.getByRole('img', { name: 'Dracula, private' }).waitFor()
  // Deselects Emma. The choice then drops from 1 to none, which shows that the private book
  // doesn't take its place.
  await books.getByRole('button', { name: 'Emma', pressed: true }).click()
  await page.getByTestId('share-books-done').click()
  await row.getByText('None chosen').waitFor()
})

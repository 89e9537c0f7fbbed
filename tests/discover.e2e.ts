/*
 * One reader goes through the tips on /discover, saving, explaining, dismissing and using them up.
 * The favourite genre and the finished book are set first, so that there is something to base tips
 * on. The steps share one list of tips that shrinks as the test goes on, so their order matters,
 * and the tips locator finds the current first tip anew each time.
 */
import { expect } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

e2e('explains a tip, adds its book to the TBR and removes it again, and dismisses tips for good', async ({ page }) => {
  const call = await signUp(page, 'curious')
  await call('PATCH', '/me/settings', { favouriteGenres: ['classics'] })
  await addBook(call, 'Wuthering Heights', { status: 'read', finishedOn: dayKey() })
  await page.goto('/discover')

  const tips = page.getByTestId('discover-for-you').getByRole('listitem')
  // Clicking the sixth tip scrolls the row sideways, which gives the page a position to restore.
  await tips.nth(5).getByRole('link').click()
  await page.waitForURL('/book/*')
  // The page refetches its tips. A response after the book was added to the TBR would remove the tip.
  await Promise.all([page.waitForResponse(/api\/discover\?/), page.goBack()])
  const scrollPosition = () => page.getByTestId('discover-for-you').getByRole('list').evaluate(row => row.scrollLeft)
  await expect.poll(scrollPosition, { message: 'the row keeps its scroll position' }).toBeGreaterThan(0)

  const first = tips.first()
  // Stored now, because the first tip will be another book once this one is dismissed.
  const title = await first.getByRole('link').locator('b').innerText()
  await first.getByRole('button', { name: 'On your TBR' }).click()
  await expect.poll(() => call('GET', '/library?status=tbr')).toMatchObject([{ book: { title } }])

  // A long press shows the reasons for a tip, and doesn't open the book afterwards.
  await first.getByRole('link').click({ delay: 700 })
  const sheet = page.getByRole('dialog', { name: `Why ${title}` })
  await sheet.getByText('One of the genres you chose').waitFor()
  // The same button takes the book off the TBR again, as it is on it already.
  await sheet.getByRole('button', { name: 'On your TBR' }).click()
  await expect.poll(() => call('GET', '/library?status=tbr')).toEqual([])
  await sheet.getByRole('button', { name: 'Less like this' }).click()
  await page.getByText('You will see fewer books like this.').waitFor()
  await tips.getByText(title, { exact: true }).waitFor({ state: 'detached' })
  // The dismissed tip had the focus near it, so its successor takes over.
  await tips.first().locator('a:focus').waitFor({ state: 'attached' })

  // On a double press, the second one hits the next tip, which has moved up.
  const before = await tips.count()
  await tips.first().getByRole('button', { name: 'Not for me' }).dblclick()
  await page.getByText('You will not see this tip again.').waitFor()
  // Two presses remove one tip, not the neighbour as well.
  expect(await tips.count()).toBe(before - 1)
  // Read before the dismissal, when the tip that will move up is still second.
  const next = await tips.nth(1).getByRole('link').getAttribute('href')
  await tips.first().getByRole('button', { name: 'Not for me' }).press('Enter')
  const focused = () => page.evaluate('document.activeElement.getAttribute("href")')
  await expect.poll(focused, { message: 'the focus moves to the next tip' }).toBe(next)
  await page.reload()
  await tips.first().waitFor()
  // The dismissal has to be stored, as the reload fetches the tips again.
  expect(await page.getByText(title, { exact: true }).count()).toBe(0)

  await page.getByRole('button', { name: '4 stars' }).press('Enter')
  await page.getByText('Book 2 of 10').waitFor()
  // After a rating the focus moves to the heading of the next book, so a keyboard reader can carry
  // on from there.
  await page.locator('h3:focus').waitFor()

  // Counts down from the number at the start: with 8 tips it dismisses 6 and leaves 2. Reaching
  // the end of the row then has to bring new ones.
  for (let left = await tips.count(); left > 2; left--) {
    await tips.first().getByRole('button', { name: 'Not for me' }).click()
  }
  await expect.poll(() => tips.count(), { message: 'more tips are loaded' }).toBeGreaterThan(2)
})

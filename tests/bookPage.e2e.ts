/*
 * Tests what the pages of books and authors show while their data is still on its way, and what
 * happens to a book when its cover is reported or it is removed. Slow responses are made by
 * holding requests back until the test releases them, so the order of events doesn't depend on
 * timing.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { e2e } from './support/e2e'
import { findBook, signUp } from './support/reader'

/** Holds back requests to an address until the returned function is called. */
async function holdBack(page: Page, address: string) {
  // The promise runs its callback at once, so `release` is already the real function when it is
  // returned.
  let release = () => {}
  const released = new Promise<void>(resolve => { release = resolve })
  // Every matching request waits for the same promise. After the release, later ones pass without
  // delay.
  await page.route(address, async route => { await released; await route.continue() })
  return release
}

e2e('shows a book\'s title before its details load, replaces a reported cover, and removes the book', async ({ page }) => {
  const call = await signUp(page, 'bookpage')
  const { id, title } = await findBook(call, 'Wuthering Heights')
  // Looked up first and held back before the first page opens, so no request for the details can
  // slip through.
  const releaseResponse = await holdBack(page, `**/api/books/${id}`)

  await page.goto('/search?q=wuthering')
  await page.getByTestId('result-add').first().click()
  await page.getByTestId('add-reading').click()
  await page.getByTestId('result-status').waitFor()
  await page.getByRole('link', { name: title }).click()
  await page.getByTestId('book-title').getByText(title).waitFor()
  // The title is known from the search, but without the details the book can't be added yet.
  expect(await page.getByTestId('book-add').isDisabled()).toBe(true)
  releaseResponse()
  await page.getByTestId('book-progress').waitFor()
  expect(await page.getByTestId('book-status').textContent()).toContain('Reading · p. 0')

  // The spaces around the note imitate careless typing. Sending it closes with a message and a
  // simple cover, which the steps below rely on.
  const report = async () => {
    await page.getByTestId('book-more').click()
    await page.getByTestId('menu-report').click()
    await page.getByTestId('cover-reason-wrong_book').click()
    await page.getByTestId('cover-note').fill(' Another moor ')
    await page.getByTestId('cover-send').click()
  }
  await report()
  await page.getByText('Reported. You now see a simple cover.').waitFor()
  await page.getByRole('button', { name: 'Pick edition' }).click()
  await page.getByRole('dialog', { name: 'Choose a cover' }).waitFor()
  await page.keyboard.press('Escape')

  await page.getByTestId('book-more').click()
  expect(await page.getByTestId('menu-report').isDisabled(), 'there is nothing to report about a simple cover').toBe(true)
  await page.getByTestId('menu-remove').click()
  await page.getByTestId('book-remove-confirm').click()
  await page.getByText(`${title} was removed`).click()
  expect(await page.getByTestId('book-status').count()).toBe(0)

  await page.getByTestId('book-add').click()
  await page.getByTestId('add-tbr').click()
  await page.getByTestId('book-progress').waitFor()
  // The book was removed and added again, now as TBR. `coverUrl` is still null, so the report
  // outlives the reader's copy of the book.
  expect(await call('GET', '/library')).toMatchObject([{ status: 'tbr', book: { id, coverUrl: null } }])
})

e2e('ignores a late response for an author whose page was left', async ({ page }) => {
  const call = await signUp(page, 'authorpage')
  const [emma, heights] = [await findBook(call, 'Emma'), await findBook(call, 'Wuthering Heights')]
  // Only the response for Jane Austen is held back. Emily Brontë loads as usual.
  const releaseResponse = await holdBack(page, `**/api/authors/${emma.authors[0].id}`)
  const name = page.getByTestId('author-name')

  await page.goto(`/author/${heights.authors[0].id}`)
  await name.getByText('Emily Brontë').waitFor()
  await page.getByTestId('nav-search').click()
  await page.getByRole('searchbox').fill('emma')
  await page.getByRole('link', { name: 'Emma' }).first().click()
  await page.getByTestId('book-title').waitFor() // The search names the author, too.
  await page.getByRole('link', { name: 'Jane Austen' }).click()
  await page.waitForURL('/author/*')
  // Goes back over the book and the search to the first author in one step, while the request for
  // the second is still open.
  await page.evaluate('history.go(-3)')
  await name.getByText('Emily Brontë').waitFor()

  // Listens before the release, or the response could arrive unnoticed and the test would hang.
  const lateResponse = page.waitForResponse(`**/api/authors/${emma.authors[0].id}`)
  releaseResponse()
  await lateResponse
  await page.getByTestId('author-follow').click()
  expect(await name.textContent()).toBe('Emily Brontë')
  // Following must apply to the author on the screen. If the late response had replaced her data,
  // the click could have followed the other one.
  await expect.poll(() => call('GET', `/authors/${heights.authors[0].id}`)).toMatchObject({ following: true })
})

/*
 * Checks the search page: adding a book from its row, moving back and forth through the history,
 * filters, the panel on wide screens, and marks for avoided topics. Each test signs up its own
 * reader and works through the visible page, and some confirm the outcome with the API function or
 * an awaited request. Several tests leave the page and return, because the typed text, the results
 * and the focus have to survive that.
 */
import { expect } from 'vitest'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

e2e('adds a book from the search results in two taps', async ({ page }) => {
  const call = await signUp(page, 'searcher')
  await page.goto('/search')
  await page.getByTestId('search-input').pressSequentially('persua')
  const row = page.getByTestId('search-result').filter({ hasText: 'Persuasion' })
  await row.getByTestId('result-add').click()
  await page.getByTestId('add-reading').click()
  await row.getByText('Reading').waitFor()
  // The add button lies inside a row that is itself a link, so a tap on it must not open the book.
  expect(page.url(), 'the button does not follow the link of its row').toMatch(/\/search\?q=persua$/)
  await expect.poll(() => call('GET', '/library')).toMatchObject([{ status: 'reading', book: { title: 'Persuasion' } }])
})

e2e('closes an open sheet before the back button leaves the page', async ({ page }) => {
  await signUp(page, 'turner')
  await page.goto('/home')
  await page.getByTestId('nav-search').click()

  // The scanner is reached by two links; the focus returns to the one that was used.
  const scan = page.getByRole('link', { name: 'Scan a barcode' })
  await scan.click()
  await page.waitForURL('/scan')
  await page.goBack()
  // Combines both locators, so this waits until the very link that was clicked has the focus.
  await scan.and(page.locator(':focus')).waitFor()

  await page.getByTestId('search-input').fill('persua')
  await page.getByTestId('result-add').first().click()
  await page.getByTestId('add-reading').waitFor()
  // The first step back closes the sheet and keeps the address with its query. The second one,
  // below, leaves the page.
  await page.goBack()
  await page.getByTestId('add-reading').waitFor({ state: 'detached' })
  expect(page.url()).toMatch(/\/search\?q=persua$/)
  await page.goBack()
  await page.waitForURL('/home')
})

e2e('searches for text that was typed before leaving the page, and applies filters', async ({ page }) => {
  await signUp(page, 'returner')
  await page.goto('/search')
  await page.getByTestId('search-input').fill('wuthring')
  // Leaves without waiting for results, so the typed text must be stored at once. The misspelled
  // word also has to find the right title after the return.
  await page.getByTestId('nav-home').click()
  await page.waitForURL('/home')
  await page.getByTestId('nav-search').click()
  await page.getByTestId('search-result').getByText('Wuthering Heights').waitFor()

  await page.getByTestId('filter-genre').click()
  await page.getByTestId('genre-scifi').click()
  await page.getByTestId('search-empty').waitFor()
  await page.getByTestId('filter-lang').click()
  // Dutch is selected beforehand, so this tap removes it and the next one adds German. English and
  // German remain.
  await page.getByTestId('lang-nl').click()
  await page.getByTestId('lang-de').click()
  // The listener is ready before the sheet closes, since closing it sends the search. The comma
  // between the languages is encoded as %2C in the address.
  const search = page.waitForRequest(/lang=en%2Cde/)
  await page.keyboard.press('Escape')
  await search
  expect(await page.getByTestId('filter-lang').textContent()).toContain('Language: EN and DE')
})

e2e('shows the last chosen book beside the results on a wide screen', async ({ page }) => {
  await signUp(page, 'widereader')
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.goto('/search?q=austen')
  const pane = page.getByTestId('search-pane')
  const results = page.getByTestId('search-result')
  // Positions count from zero, so these are the second, third and fourth results. They are clicked
  // without a pause, and the panel must end up with the last one even if the answers overlap.
  for (const place of [1, 2, 3]) await results.nth(place).click()
  await pane.getByTestId('book-title').getByText(await results.nth(3).getByRole('heading').innerText()).waitFor()

  // Adding the book in the list updates the panel beside it.
  await pane.getByTestId('pane-add').waitFor()
  await results.nth(3).getByTestId('result-add').click()
  await page.getByTestId('add-tbr').click()
  await pane.getByText('TBR · p. 0').waitFor()

  // At phone width there is no room for the panel, so after a reload the chosen book gets a page
  // of its own. Going back from there has to lead to the same search.
  await page.setViewportSize({ width: 390, height: 844 })
  await page.reload()
  await page.waitForURL('/book/*')
  await page.goBack()
  await page.waitForURL('/search?q=austen')
})

e2e('marks search results with an avoided topic, and warns when such a book is added', async ({ page, otherPage }) => {
  // Another reader writes the review, so the mark in the second reader's results comes from
  // someone else's warning.
  const call = await signUp(otherPage, 'warner')
  const { id } = await addBook(call, 'Dracula', { status: 'read' })
  await call('PUT', `/library/${id}/review`, {
    rating: 4, text: '', spoiler: false, moods: [], pace: null, drivenBy: null, visibility: 'everyone',
    warnings: [{ topic: 'violence', strength: 'heavy' }],
  })

  await signUp(page, 'wary')
  await page.goto('/profile')
  await page.getByTestId('nav-search').click()
  await page.getByTestId('search-input').fill('dracula')
  await page.getByRole('heading', { name: 'Dracula' }).waitFor()
  // The title is already visible at this point, so a count of zero means that the book has no
  // mark, not that the results are still loading.
  expect(await page.getByTestId('result-warning').count()).toBe(0)

  await page.getByRole('link', { name: 'Profile' }).click()
  await page.locator('a[href="/settings"]').click()
  await page.locator('a[href="/settings/warnings"]').click()
  await page.getByRole('button', { name: 'Violence', exact: true }).click()
  await page.getByRole('button', { name: 'Save' }).click()
  await page.waitForURL('/settings')
  await page.getByRole('button', { name: 'Back' }).click()
  // The query isn't typed again. The results of the earlier search must show the topic that was
  // chosen in the meantime.
  await page.getByTestId('nav-search').click()
  await page.getByRole('img', { name: 'Trigger warnings: Violence' }).waitFor()
  await page.getByTestId('result-add').click()
  await page.getByRole('dialog').getByText('Violence').waitFor()
})

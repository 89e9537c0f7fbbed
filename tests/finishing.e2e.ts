/*
 * Plays a reader finishing a book in a real browser: the celebration, the rating, the review form
 * and the share image. Most setup goes through `call`, which sends API requests for the signed-up
 * reader, so a test can change stored data behind the back of the open page. The page then has to
 * show, merge or keep that data, and several tests read it back with `call` at the end.
 * Confirmations on the page are awaited before such reads, since a save that is still under way
 * would make the result random.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { emptyReviewDraft } from '@/utils/reading/reviewDraft'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

/** Signs up a reader who is reading a book. */
async function startBook(page: Page, username: string, title: string) {
  const call = await signUp(page, username)
  const { id, book } = await addBook(call, title, { status: 'reading' })
  return { call, id, bookId: book.id }
}

e2e('celebrates a finished book, and saves its rating and review', async ({ page }) => {
  const { call, id } = await startBook(page, 'finisher', 'Wuthering Heights')
  // Set before the page opens, so that the review form starts as "Visible to only you". The change
  // to `everyone` further down is picked up by the reload.
  await call('PATCH', '/me/privacy', { reviewsVisibility: 'private' })
  await page.goto(`/reading/${id}/progress`)
  await page.getByText('Finished the book').click()
  await page.getByText(`Your book no. 1 of ${new Date().getFullYear()}.`).waitFor()
  await page.getByTestId('badge-news').waitFor()
  // `nth` counts from zero, so this is the fourth star, which gives the 4.0 below and the stored
  // rating of 4.
  await page.getByRole('slider').locator('span').nth(3).click()

  await page.getByTestId('finished-write').click()
  await page.getByTestId('rating-value').getByText('4.0').waitFor()
  expect(await page.evaluate('document.activeElement.textContent'), 'the focus is on the heading').toBe('Review')
  await page.getByText('Visible to only you').waitFor()
  await call('PATCH', '/me/privacy', { reviewsVisibility: 'everyone' })
  await page.reload()
  await page.getByText('Visible to friends').waitFor()
  // Each moon is one character but two UTF-16 units, so this text has 999 characters and a
  // `length` of 1998. A limit that counted units would already cut it.
  await page.getByTestId('review-text').fill('🌙'.repeat(999))
  expect(await page.getByTestId('review-mood').isVisible()).toBe(true)
  // With the caret at the start, the cut has to hit the inserted words and not the end of the old
  // text.
  await page.getByTestId('review-text').press('Control+Home')
  await page.keyboard.insertText('So dark')
  const full = await page.getByTestId('review-text').inputValue()
  // Only the "S" of "So dark" fits: 999 + 1 = 1000. `slice` counts units, so three of them are the
  // "S" and one whole moon, while the spread counts characters.
  expect([full.slice(0, 3), [...full].length], 'the text is limited to 1,000 characters').toEqual(['S🌙', 1000])
  await page.getByRole('alert').getByText('Limit reached').waitFor()
  await page.getByTestId('review-text').fill('The moor is the main character.')

  await page.getByTestId('review-mood').click()
  // The fourth mood must have no effect: "sad" is missing from the summary and from the saved
  // review. `force` skips the wait for a button to become clickable, so the click is sent even if
  // the button is disabled by then.
  for (const mood of ['dark', 'tense', 'romantic', 'sad']) await page.getByTestId(`mood-${mood}`).click({ force: true })
  await page.getByRole('tab', { name: 'Slow' }).click()
  await page.getByTestId('mood-done').click()
  await page.getByText('Dark, tense, romantic').waitFor()

  await page.getByTestId('review-warnings').click()
  // The spaces and capitals check that the search ignores both.
  await page.getByRole('searchbox').fill(' VIO ')
  await page.getByTestId('topic-violence').click()
  await page.getByTestId('picked-violence').getByText('Heavy').click()
  await page.getByTestId('warnings-done').click()
  await page.getByText('1 picked').waitFor()

  await page.getByTestId('review-visibility').click()
  await page.getByTestId('visibility-private').click()
  await page.getByText('Visible to only you').waitFor()
  await page.getByTestId('review-post').click()
  await page.waitForURL('/home')
  await page.getByText('Your review is up.').waitFor()
  // Read only after the confirmation, when the review has been stored. `toMatchObject` allows
  // further fields in the response.
  expect(await call('GET', `/library/${id}/review`)).toMatchObject({
    rating: 4, text: 'The moor is the main character.', moods: ['dark', 'tense', 'romantic'], pace: 'slow',
    visibility: 'private', warnings: [{ topic: 'violence', strength: 'heavy' }],
  })
})

e2e('celebrates a finished book even if the responses are lost', async ({ page }) => {
  const { id } = await startBook(page, 'finisher.on.a.train', 'Persuasion')
  await page.goto(`/reading/${id}/progress`)
  // The change reaches the server through `route.fetch()`, but its response is dropped, so the
  // page sees a failed request for something that was saved. The pattern has no wildcard at the
  // end and leaves longer paths, such as that of the review, alone.
  await page.route(`**/api/library/${id}`, async route => {
    if (route.request().method() !== 'PATCH') return route.fallback()
    await route.fetch()
    await route.abort('internetdisconnected')
  })
  await page.getByText('Finished the book').click()
  // The book must count once, even if the page sends the change again.
  await page.getByText(`Your book no. 1 of ${new Date().getFullYear()}.`).waitFor()
})

e2e('keeps both a draft and a review posted on another device, and says so', async ({ page }) => {
  const { call, id } = await startBook(page, 'two.devices', 'Wuthering Heights')
  // Saves a review through the API, so the open form doesn't hear of it from its own actions.
  const postElsewhere = (text: string) => call('PUT', `/library/${id}/review`, { ...emptyReviewDraft(), text })
  const field = page.getByTestId('review-text')
  const message = page.getByText('Your review has changed in the meantime.')
  await page.goto(`/reading/${id}/review`)
  await field.fill('Mine.')
  await postElsewhere('Posted.')
  await page.reload()
  await message.waitFor()
  expect(await field.inputValue()).toBe('Mine.\n\nPosted.')

  // The first message has to be gone, or the wait after posting could be satisfied by it.
  await message.waitFor({ state: 'detached' })
  await postElsewhere('Posted again.')
  await page.getByTestId('review-post').click()
  await message.waitFor()
  // The newer review replaces the part that was merged in before: "Posted." is gone and the
  // reader's own "Mine." stays.
  expect(await field.inputValue()).toBe('Mine.\n\nPosted again.')
})

e2e('undo restores the replaced part of a review if the new text was cut off at the limit', async ({ page }) => {
  const { id } = await startBook(page, 'reviser', 'Wuthering Heights')
  await page.goto(`/reading/${id}/review`)
  const field = page.getByTestId('review-text')
  // The review has 9 + 981 = 990 characters. Replacing the first 9 leaves room for 19 of the 31
  // characters in `text`, which end at "The moor is the mai".
  const review = `The moor!${'x'.repeat(981)}`
  const text = 'The moor is the main character.'
  const devTools = await page.context().newCDPSession(page)
  // The first pass inserts the text directly, the second as the end of an input method
  // composition, where the browser has already put the text into the field. `fill` resets the
  // field for each pass.
  for (const isComposed of [false, true]) {
    await field.fill(review)
    await field.press('Control+Home')
    for (const _ of 'The moor!') await page.keyboard.press('Shift+ArrowRight')
    if (isComposed) await devTools.send('Input.imeSetComposition', { text, selectionStart: 31, selectionEnd: 31 })
    await page.keyboard.insertText(text)
    expect(await field.inputValue()).toBe(review.replace('The moor!', 'The moor is the mai'))
    // Every poll presses the keys once more, because undoing the replacement may take more than
    // one step.
    await expect.poll(async () => {
      await page.keyboard.press('Control+z')
      return field.inputValue()
    }).toBe(review)
  }
})

e2e('keeps the finish day of a book read long ago when it is rated and reviewed', async ({ page }) => {
  const { call, id, bookId } = await startBook(page, 'rememberer', 'Dracula')
  // `localDate` is today, so a finish day that was wrongly renewed by the later steps would differ
  // from the one in 2019.
  await call('PATCH', `/library/${id}`, { status: 'read', startedOn: null, finishedOn: '2019-08-04', localDate: dayKey() })
  await page.goto(`/book/${bookId}`)
  await page.getByTestId('book-progress').click()
  await page.getByRole('button', { name: 'Finished the book' }).click()
  await page.getByRole('slider').locator('span').nth(4).click()
  await page.getByTestId('finished-write').click()
  await page.getByTestId('review-text').fill('I still sleep with the window shut.')
  await page.getByTestId('review-post').click()
  await page.waitForURL('/home')
  expect(await call('GET', `/library/${id}`))
    .toMatchObject({ status: 'read', finishedOn: '2019-08-04', rating: 5, hasReview: true })
})

e2e('offers a share image only for a finished book', async ({ page }) => {
  const { call, id, bookId } = await startBook(page, 'sharer', 'Emma')
  // While the book is still being read, the share page sends the reader on to the book.
  await page.goto(`/reading/${id}/share`)
  await page.waitForURL(`/book/${bookId}`)

  await call('PATCH', `/library/${id}`, { status: 'read', rating: 4.5, localDate: dayKey() })
  await page.goto(`/reading/${id}/share`)
  await page.getByTestId('share-stars').click()
  // Listen before the click, since a download that starts sooner would be missed.
  const download = page.waitForEvent('download')
  await page.getByTestId('share-save').click()
  expect((await download).suggestedFilename()).toBe(`ruvo-uitgelezen-${id.slice(0, 8)}-story.png`)
})

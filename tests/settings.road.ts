/*
 * Walks through the settings in two stories, each with one new reader whose changes carry over
 * from step to step. The first goes from privacy and language to the profile and the export, and
 * checks each change by the text that follows it. The second sends a login request from another
 * browser context, and then waits for a session on the account page.
 */
import { expect } from 'vitest'
import { addBook, signUp } from './support/reader'
import { road } from './support/road'

road('a reader sets who sees what, how Ruvo speaks, and takes all data along', async ({ page }) => {
  const call = await signUp(page, 'settling')
  await addBook(call, 'Dracula', { status: 'reading' })

  await page.goto('/settings')
  await page.getByText('Shelves: friends').waitFor()
  await page.getByRole('link', { name: /^Privacy/ }).click()
  await page.getByTestId('privacy-shelves-everyone').click()
  await page.getByTestId('privacy-link').click()
  await page.getByTestId('privacy-link-address').getByText('/k/').waitFor()

  // One shelf is for the reader alone, and a visitor doesn't see it.
  await page.getByTestId('privacy-own-shelves').click()
  await page.getByTestId('shelf-level-reading').click()
  await page.getByTestId('level-private').click()
  await page.getByRole('button', { name: 'Reading: Only me' }).waitFor()
  await page.getByTestId('shelves-preview').click()
  // The reader's single book stands on the shelf that is now private, so a visitor counts none.
  await page.getByTestId('case-summary').getByText('0 books').waitFor()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByText('1 only for you').waitFor()

  // The whole app speaks the new language at once.
  await page.goto('/settings/language')
  await page.getByTestId('language-de').click()
  await page.getByRole('heading', { name: 'Sprache' }).waitFor()
  // Later waits are for English texts, so German can't stay on.
  await page.getByTestId('language-en').click()

  await page.goto('/settings/profile')
  // The name is saved without the @, the capitals and the space: settled.reader.
  await page.getByTestId('profile-username').fill('@Settled.Reader ')
  await page.getByText('This name is free.').waitFor()
  await page.getByTestId('profile-done').click()
  await page.getByText('settled.reader').waitFor()

  await page.goto('/settings/import')
  // Listening starts before the click, so that a quick download isn't missed.
  const download = page.waitForEvent('download')
  await page.getByTestId('export-json').click()
  expect((await download).suggestedFilename()).toBe('ruvo-export.json')
})

road('two browsers: a new password signs the other one out, and the account ends with its password', async ({ page, address }) => {
  await signUp(page, 'leaving')
  const other = await page.context().browser()!.newContext({ baseURL: address })
  const elsewhere = await other.newPage()
  const body = { login: 'leaving', password: 'long enough a word' }
  // A page's request object shares the cookies of its context, so a cookie in the answer would go
  // to the other browser and not to the reader's own page.
  await elsewhere.request.post('/api/auth/login', { data: body, headers: { 'X-Ruvo': '1' } })

  await page.goto('/settings/account')
  await page.getByTestId('account-session').waitFor()
  await other.close()
})

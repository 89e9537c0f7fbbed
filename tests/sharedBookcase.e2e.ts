/*
 * Follows a shared bookcase from both sides: an owner sets levels and makes a link through the API
 * or the page, and somebody else opens /k/ with the token. Owner and visitor live in separate
 * browser contexts, so their cookies don't mix. Clearing the cookies of a page turns a signed-in
 * reader into a guest without losing the account. The tests then check what a guest sees, and
 * whether a book chosen as a guest survives the sign-in.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { collectPageErrors } from '../scripts/support/pageErrors.ts'
import { e2e } from './support/e2e.ts'
import { addBook, signUp } from './support/reader.ts'

/** Opens a browser for another person. */
async function newVisitor(page: Page, address: string) {
  // The context shares no cookies with the given page. The caller has to close it, through
  // context() of the returned page.
  const context = await page.context().browser()?.newContext({ baseURL: address, reducedMotion: 'reduce' })
  if (!context) throw new Error('The page has no browser.')
  return context.newPage()
}

/**
 * evaluateAll doesn't wait for books to appear, so wait for the bookcase before calling this.
 * Sorting makes the result independent of the order on the shelves.
 */
const bookNames = (page: Page) => page.locator('[data-id]').evaluateAll(books =>
  books.map(book => book.getAttribute('aria-label')).sort())

e2e('shows only public books behind a share link, and disables the link when the reader renews it', async ({ page, address }) => {
  const call = await signUp(page, 'caseowner')
  await addBook(call, 'Dracula', { status: 'read', finishedOn: '2026-01-05' })
  await addBook(call, 'Emma', { status: 'tbr' })
  const secret = await addBook(call, 'Wuthering Heights', { status: 'read', finishedOn: '2026-01-06' })
  // Each book tests a different rule. This one is private itself on a public shelf, Emma is on a
  // private shelf, and only Dracula is left to show.
  await call('PUT', `/library/${secret.id}/private`, { private: true })
  await call('PUT', '/privacy/shelves', { shelf: 'read', level: 'everyone' })
  await call('PUT', '/privacy/shelves', { shelf: 'tbr', level: 'private' })

  await page.goto('/shelf/share?mode=link')
  await page.getByTestId('link-toggle').click()
  // The button to renew appears once there is a link, so the token is requested only after that.
  await page.getByTestId('link-renew').waitFor()
  const { token } = await call('GET', '/share-link')

  const guest = await newVisitor(page, address)
  // Collecting starts before the first load, so that errors during loading count too.
  const guestErrors = collectPageErrors(guest, { minErrorStatus: 400 })
  await guest.goto(`/k/${token}`)
  await guest.getByTestId('case-summary').getByText('1 book on 1 shelf').waitFor()
  expect(await bookNames(guest)).toEqual(['Dracula, Bram Stoker'])
  expect(await guest.locator('meta[name="robots"]').getAttribute('content')).toBe('noindex, nofollow')
  expect(guestErrors, 'a guest requests nothing that needs an account').toEqual([])

  await page.getByTestId('link-renew').click()
  await page.getByText('New link made.').waitFor()
  // The guest's address still holds the old token, which the renewal has replaced.
  await guest.reload()
  await guest.getByText('This link no longer works').waitFor()
  await guest.context().close()
})

e2e('lets a guest sign in and then add books from the shared bookcase', async ({ page, address }) => {
  // The owner gets the extra browser here, because the page of the test plays the guest.
  const owner = await newVisitor(page, address)
  const call = await signUp(owner, 'generous')
  await addBook(call, 'Dracula', { status: 'read', finishedOn: '2026-01-05' })
  await addBook(call, 'Emma', { status: 'read', finishedOn: '2026-01-04' })
  // The three books have their own parts: Dracula is chosen as a guest, Emma is already on the
  // visitor's shelf, and Persuasion is added after the sign-in.
  await addBook(call, 'Persuasion', { status: 'read', finishedOn: '2026-01-03' })
  await call('PUT', '/privacy/shelves', { shelf: 'read', level: 'everyone' })
  const { token } = await call('POST', '/share-link')
  await owner.context().close()

  const own = await signUp(page, 'visitor')
  await addBook(own, 'Emma', { status: 'reading' })
  // The account and its book remain, but the page is a guest now. The function own isn't used
  // again until the visitor has signed in.
  await page.context().clearCookies()

  await page.goto(`/k/${token}`)
  await page.getByRole('button', { name: 'Dracula, Bram Stoker' }).click()
  await page.getByTestId('case-save').click()
  await page.getByRole('link', { name: 'I already have an account' }).click()
  await page.getByTestId('login-login').fill('visitor')
  await page.getByTestId('login-password').fill('reads a lot')
  await page.keyboard.press('Enter')
  // Signing in leads back to the shared bookcase, where the chosen book is then added.
  await page.waitForURL(`/k/${token}`)

  await page.getByText('Added to your TBR').waitFor()
  // Emma has the status reading, so Dracula is the only book on the TBR.
  expect((await own('GET', '/shelf/books?tab=tbr')).items, 'the book that was chosen as a guest is added').toHaveLength(1)

  await page.getByTestId('case-befriend').click()
  await page.getByText('Request sent').waitFor()
  await page.getByRole('button', { name: 'Emma, Jane Austen' }).click()
  // The owner has read Emma, so Reading can only come from the visitor's own shelf.
  expect(await page.getByTestId('case-status').textContent(), 'the visitor sees the status on their own shelf').toContain('Reading')
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Persuasion, Jane Austen' }).click()
  await page.getByTestId('case-want').click()
  // The click doesn't wait for the book to be saved, so the list is requested until it holds
  // Dracula and Persuasion.
  await expect.poll(async () => (await own('GET', '/shelf/books?tab=tbr')).items).toHaveLength(2)

  // The visitor's sign-in session ends while the page is open.
  await page.context().clearCookies()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Dracula, Bram Stoker' }).click()
  await page.getByTestId('case-open').waitFor()
})

e2e('after signing in, adds the book that was chosen as a guest, even if the share link was renewed', async ({ page, address }) => {
  const owner = await newVisitor(page, address)
  const call = await signUp(owner, 'changeable')
  await addBook(call, 'Dracula', { status: 'read', finishedOn: '2026-01-05' })
  await call('PUT', '/privacy/shelves', { shelf: 'read', level: 'everyone' })
  const { token } = await call('POST', '/share-link')

  const own = await signUp(page, 'latecomer')
  await page.context().clearCookies()
  await page.goto(`/k/${token}`)
  await page.getByRole('button', { name: 'Dracula, Bram Stoker' }).click()
  await page.getByTestId('case-save').click()
  // Renews the link between choosing the book and signing in. The address to return to is then
  // dead, and the choice has to survive without the bookcase.
  await call('POST', '/share-link')
  await owner.context().close()
  await page.getByRole('link', { name: 'I already have an account' }).click()
  await page.getByTestId('login-login').fill('latecomer')
  await page.getByTestId('login-password').fill('reads a lot')
  await page.keyboard.press('Enter')
  await page.getByText('This link no longer works').waitFor()
  await page.getByText('Added to your TBR').waitFor()
  expect((await own('GET', '/shelf/books?tab=tbr')).items).toHaveLength(1)
})

/*
 * Follows two readers, each in a browser page of their own, from an invitation through friendship
 * to a block. Where one reader acts, the other's page is often left open, so that the change has
 * to appear there without a reload. A name, bio and message full of markup travel along and must
 * come out as plain text for the other reader. Checks with `count()` don't wait, so each follows a
 * wait for something that is shown at the same time.
 */
import { expect } from 'vitest'
import { e2e } from './support/e2e'
import { addBook, findBook, signUp } from './support/reader'

/** Markup that must be shown as text. */
const markup = '<img src=x onerror="alert(1)"><b>Bo</b>'

e2e('opens the profile of the inviting reader after the sign-up', async ({ page, otherPage }) => {
  await signUp(otherPage, 'inviting')
  // The link is opened before there is an account. The page has to remember the inviting reader
  // through all steps of the sign-up to end at their profile.
  await page.goto('/v/inviting')
  await page.getByTestId('welcome-start').click()
  for (const genre of ['poetry', 'crime', 'fantasy']) await page.getByTestId(`genre-${genre}`).click()
  await page.getByTestId('genres-next').click()
  await page.getByTestId('goal-next').click()
  await page.getByTestId('notify-skip').click()
  await page.getByTestId('account-username').fill('invited')
  await page.getByTestId('account-email').fill('invited@reader.example')
  await page.getByTestId('account-password').fill('long enough')
  await page.keyboard.press('Enter')
  await page.getByTestId('import-skip').click()
  await page.waitForURL('/buddy/u/inviting')
  await page.getByTestId('profile-add').click()
  await page.getByRole('main').getByRole('button', { name: 'Request sent' }).waitFor()
})

e2e('shows two friends what each other reads, until one blocks the other', async ({ page, otherPage }) => {
  const ana = await signUp(page, 'ana.reads')
  const bo = await signUp(otherPage, 'bo.reads')
  await addBook(bo, 'Emma', { status: 'reading' })
  await bo('PATCH', '/me', { displayName: markup, bio: `Reads. ${markup}`, instagram: 'bo.reads' })
  await addBook(ana, 'Dracula', { status: 'read', finishedOn: '2026-01-05' })
  const { id: recommended } = await findBook(ana, 'Persuasion')

  // Strangers see the profile, but no books.
  await page.goto('/buddy/find')
  await page.getByTestId('people-search').fill('bo.re')
  const result = page.getByTestId('person-result')
  await result.getByRole('link').click()
  // The heading is found by its literal markup, so the tags were shown and not interpreted. The
  // count below confirms that no image was created from them.
  await page.getByRole('heading', { name: markup }).waitFor()
  await page.getByTestId('shelves-private').waitFor()
  expect(await page.locator('img[src="x"]').count()).toBe(0)
  expect(await page.getByTestId('profile-links').getByRole('link').getAttribute('href')).toMatch(/^https:/)
  await page.getByTestId('profile-add').click()
  await page.getByRole('main').getByRole('button', { name: 'Request sent' }).waitFor()

  // The request appears without a reload, and accepting it makes the bookcase visible.
  await otherPage.goto('/buddy')
  await otherPage.getByRole('img', { name: '1 friend request' }).waitFor()
  await otherPage.getByTestId('buddy-find').click()
  await otherPage.getByTestId('request-accept').click()
  await otherPage.getByText('You are friends now').waitFor()
  // This page has stayed on Bo's profile since the request, so the book must appear by itself once
  // the request is accepted.
  await page.getByRole('link', { name: 'Emma' }).first().waitFor()

  // Recommend a book with a message.
  await page.goto(`/buddy/recommend?book=${recommended}`)
  await page.getByTestId('recommend-friend').click()
  await page.getByTestId('recommend-message').fill(markup)
  await page.getByTestId('recommend-send').click()
  await page.waitForURL('**/buddy')
  await page.getByTestId('friend-reading').waitFor()
  await otherPage.goto('/buddy')
  await otherPage.getByTestId('recommendation').getByText(`Persuasion · “${markup}”`).waitFor()
  expect(await otherPage.locator('img[src="x"]').count()).toBe(0)

  // Blocking ends the friendship for both at once.
  await otherPage.goto('/buddy/u/ana.reads')
  await otherPage.getByTestId('profile-more').click()
  await otherPage.getByTestId('block').click()
  await otherPage.getByTestId('block-confirm').click()
  await otherPage.waitForURL('**/buddy')
  // Once this page is empty, the recommendation must be gone as well, although Ana sent it before
  // the block.
  await otherPage.getByTestId('buddy-empty').waitFor()
  expect(await otherPage.getByTestId('recommendation').count()).toBe(0)
  // Ana's page is still open at the address where sending the recommendation left it, and must
  // lose the friend without a reload.
  await page.getByTestId('buddy-empty').waitFor()
  await page.goto('/buddy/u/bo.reads')
  // To the blocked reader, the profile looks as if it had never existed, and the search that found
  // it at the start finds nobody.
  await page.getByText('This reader does not exist').waitFor()
  await page.goto('/buddy/find')
  await page.getByTestId('people-search').fill('bo.re')
  await page.getByText('Nobody found with that name.').waitFor()
})

e2e('copies the invitation link even without HTTPS', async ({ page }) => {
  await signUp(page, 'at.home')
  // Browsers offer `navigator.clipboard` only in secure contexts. The script runs before those of
  // the page on each navigation, so the page finds no clipboard there and has to copy in another
  // way.
  await page.addInitScript({ content: 'delete Navigator.prototype.clipboard' })
  await page.goto('/buddy/find')
  await page.getByRole('button', { name: 'Copy' }).click()
  await page.getByText('Link copied').waitFor()
  const search = page.getByTestId('people-search')
  // Pasting into a field reads the clipboard back without the removed interface. The link also
  // contains the host, hence `toContain`.
  await search.press('Control+V')
  expect(await search.inputValue()).toContain('/v/at.home')
})

/*
 * Drives the settings pages in a browser: privacy, language, profile, export, password, deletion
 * and blocked readers. The function that signUp returns sends API requests as the new reader, to
 * prepare data or to change it behind the open page. Most checks are waits: waitFor fails the test
 * if its text or element doesn't appear in time. Steps build on one another, so a password, shelf
 * level or count set early decides what later lines expect.
 */
import { expect } from 'vitest'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

e2e('changes privacy and language, and exports all data', async ({ page }) => {
  const call = await signUp(page, 'settling')
  await addBook(call, 'Dracula', { status: 'reading' })

  await page.goto('/settings')
  await page.getByText('Shelves: friends').waitFor()
  await page.getByRole('link', { name: /^Privacy/ }).click()

  // Another device changes the privacy of the bookcase, and the whole page shows it after the next response.
  await page.getByText('Set a shelf to Public first').waitFor()
  await call('PATCH', '/me/privacy', { shelvesVisibility: 'everyone' })
  // This button concerns reviews, but the next wait is for a text about shelves, so the page must
  // take over more from the response than the field it sent.
  await page.getByTestId('privacy-reviews-private').click()
  await page.getByText('Anyone with the link sees').waitFor()
  // Puts the shelves back to friends, so that the click on everyone further down is a real change
  // again.
  await page.getByTestId('privacy-shelves-friends').click()
  await page.getByText('Set a shelf to Public first').waitFor()

  await page.getByTestId('privacy-shelves-everyone').click()
  await page.getByTestId('privacy-link').click()
  await page.getByTestId('privacy-link-address').getByText('/k/').waitFor()

  // A private shelf is hidden from visitors.
  await page.getByTestId('privacy-own-shelves').click()
  await page.getByTestId('shelf-level-reading').click()
  await page.getByTestId('level-private').click()
  await page.getByRole('button', { name: 'Reading: Only me' }).waitFor()
  await page.getByTestId('shelves-preview').click()
  // Dracula is the only book and stands on the shelf that was just made private, so the count is
  // 0.
  await page.getByTestId('case-summary').getByText('0 books').waitFor()
  // The first press leaves the preview, the second the page with the shelf levels.
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByText('1 only for you').waitFor()

  // The language changes in the whole app at once.
  await page.goto('/settings/language')
  await page.getByTestId('language-de').click()
  await page.getByRole('heading', { name: 'Sprache' }).waitFor()
  // The steps below look for English texts, so the language has to go back first.
  await page.getByTestId('language-en').click()

  await page.goto('/settings/profile')
  // The @, the capitals and the last space must not survive saving: the page later shows
  // settled.reader.
  await page.getByTestId('profile-username').fill('@Settled.Reader ')
  await page.getByText('This name is free.').waitFor()
  // One character more than the limit of 60.
  await page.getByTestId('profile-name').fill('A'.repeat(61))
  const done = page.getByTestId('profile-done')
  // Pressing a key through the locator focuses the button first, which the focus check below
  // relies on.
  await done.press('Enter')
  await page.getByText('Enter a name of at most 60 characters.').waitFor()
  expect(await done.evaluate(button => button === document.activeElement), 'the button keeps the focus after an error').toBe(true)
  await page.getByTestId('profile-name').fill('Settled')
  await done.click()
  await page.getByText('settled.reader').waitFor()

  // Beside the list, pages replace one another in the history, so back leaves the settings.
  await page.setViewportSize({ width: 1200, height: 800 })
  await page.goto('/profile')
  await page.getByRole('link', { name: 'Settings' }).click()
  await page.waitForURL('**/settings/privacy')
  await page.getByRole('link', { name: 'Email and password' }).click()
  await page.getByTestId('account-email').waitFor()
  // The history holds /profile and one entry for the settings. If the second settings page had
  // added an entry, this step would end on /settings/privacy and the next wait would time out.
  await page.goBack()
  await page.waitForURL('**/profile')

  await page.goto('/settings/import')
  // The wait starts before the click, because a download that begins earlier than its listener
  // would be missed.
  const download = page.waitForEvent('download')
  await page.getByTestId('export-json').click()
  expect((await download).suggestedFilename()).toBe('ruvo-export.json')
})

e2e('signs out other browsers after a password change, and deletes an account only with its password', async ({ page, address }) => {
  await signUp(page, 'leaving')
  // A new context has its own cookies, so it counts as a second browser. It needs the baseURL for
  // relative paths such as /login.
  const otherContext = await page.context().browser()?.newContext({ baseURL: address })
  const otherPage = await otherContext?.newPage()
  if (!otherPage) throw new Error('The second browser context could not be opened.')
  await otherPage.goto('/login')
  await otherPage.getByTestId('login-login').fill('leaving')
  await otherPage.getByTestId('login-password').fill('reads a lot')
  await otherPage.getByTestId('login-submit').click()
  await otherPage.waitForURL('**/home')

  await page.goto('/settings/account')
  await page.getByTestId('account-session').waitFor()
  await page.getByTestId('account-change-password').click()
  // One letter differs from the real password. After the error the form keeps the new password, so
  // only this field is filled again.
  await page.getByTestId('account-confirm').fill('reads a lit')
  await page.getByTestId('account-new-password').fill('reads a lot more')
  await page.getByTestId('account-submit').click()
  await page.getByText('This password is not right.').waitFor()
  await page.getByTestId('account-confirm').fill('reads a lot')
  await page.getByTestId('account-submit').click()
  await page.getByText('Your password was changed.').waitFor()
  // Loading a page again shows that this session has ended, while the browser that changed the
  // password stays signed in.
  await otherPage.goto('/home')
  await otherPage.waitForURL('**/welcome')
  await otherContext?.close()

  // The new password is saved but the response is lost. The second attempt recognises that.
  await page.route('**/api/me/password', route => route.fetch().then(() => route.abort('internetdisconnected')), { times: 1 })
  // This request fails before it reaches the server, so the page can't learn from it that the
  // password was saved.
  await page.route('**/api/me/security', route => route.abort('internetdisconnected'), { times: 1 })
  await page.getByTestId('account-change-password').click()
  await page.getByTestId('account-confirm').fill('reads a lot more')
  await page.getByTestId('account-new-password').fill('reads the most')
  await page.getByTestId('account-submit').click()
  await page.getByText('No connection.').waitFor()
  // The form still sends 'reads a lot more' as the current password, although the server already
  // has 'reads the most'. The form must close all the same.
  await page.getByTestId('account-submit').click()
  await page.getByTestId('account-new-password').waitFor({ state: 'detached' })

  await page.getByTestId('account-delete').click()
  await page.getByTestId('account-confirm').fill('reads the most')
  await page.getByTestId('account-submit').click()
  await page.waitForURL('**/welcome')
  await page.getByText('Your account will be erased in 30 days.').waitFor()
})

e2e('unblocks only one reader on a double press', async ({ page, otherPage }) => {
  const call = await signUp(page, 'forgiving')
  // Two readers are blocked, so that a second press has somebody left to hit. Each id is read
  // before the next sign-up on the same page.
  for (const name of ['noisy', 'nosy']) {
    const other = await signUp(otherPage, name)
    await call('POST', '/me/blocks', { userId: (await other('GET', '/me')).id })
  }

  await page.goto('/settings/blocked')
  const button = page.getByRole('button', { name: 'Unblock' }).first()
  await button.hover()
  // The mouse doesn't move between the presses, so the second lands on whatever has moved under
  // the pointer. The click counts 1 and 2 make the browser treat them as a double click.
  for (const clickCount of [1, 2]) {
    await page.mouse.down({ clickCount })
    await page.mouse.up({ clickCount })
    await page.getByText('was unblocked.').waitFor()
  }
  await page.reload()
  // The wait fails with no match and also with two, so it passes only if exactly one reader is
  // still blocked after the reload.
  await page.getByTestId('blocked-reader').waitFor()
})

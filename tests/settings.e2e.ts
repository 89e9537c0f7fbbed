import { expect } from 'vitest'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

e2e('a reader sets who sees what, how Ruvo speaks, and takes all data along', async ({ page }) => {
  const call = await signUp(page, 'settling')
  await addBook(call, 'Dracula', { status: 'reading' })

  await page.goto('/settings')
  await page.getByText('Shelves: friends').waitFor()
  await page.getByRole('link', { name: /^Privacy/ }).click()

  // Another device opens the bookcase: the next answer brings the news, and all of the page follows.
  await page.getByText('Set a shelf to Public first').waitFor()
  await call('PATCH', '/me/privacy', { shelvesVisibility: 'everyone' })
  await page.getByTestId('privacy-reviews-private').click()
  await page.getByText('Anyone with the link sees').waitFor()
  await page.getByTestId('privacy-shelves-friends').click()
  await page.getByText('Set a shelf to Public first').waitFor()

  await page.getByTestId('privacy-shelves-everyone').click()
  await page.getByTestId('privacy-link').click()
  await page.getByTestId('privacy-link-address').getByText('/k/').waitFor()

  // One shelf is for the reader alone, and a visitor doesn't see it.
  await page.getByTestId('privacy-own-shelves').click()
  await page.getByTestId('shelf-level-reading').click()
  await page.getByTestId('level-private').click()
  await page.getByRole('button', { name: 'Reading: Only me' }).waitFor()
  await page.getByTestId('shelves-preview').click()
  await page.getByTestId('case-summary').getByText('0 books').waitFor()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByText('1 only for you').waitFor()

  // The whole app speaks the new language at once.
  await page.goto('/settings/language')
  await page.getByTestId('language-de').click()
  await page.getByRole('heading', { name: 'Sprache' }).waitFor()
  await page.getByTestId('language-en').click()

  await page.goto('/settings/profile')
  await page.getByTestId('profile-username').fill('@Settled.Reader ')
  await page.getByText('This name is free.').waitFor()
  await page.getByTestId('profile-name').fill('A'.repeat(61))
  const done = page.getByTestId('profile-done')
  await done.press('Enter')
  await page.getByText('Enter a name of at most 60 characters.').waitFor()
  expect(await done.evaluate(button => button === document.activeElement), 'a refusal takes the focus').toBe(true)
  await page.getByTestId('profile-name').fill('Settled')
  await done.click()
  await page.getByText('settled.reader').waitFor()

  // Beside the list the pages take one another's place, and back leads to where the settings were opened.
  await page.setViewportSize({ width: 1200, height: 800 })
  await page.goto('/profile')
  await page.getByRole('link', { name: 'Settings' }).click()
  await page.waitForURL('**/settings/privacy')
  await page.getByRole('link', { name: 'Email and password' }).click()
  await page.getByTestId('account-email').waitFor()
  await page.goBack()
  await page.waitForURL('**/profile')

  await page.goto('/settings/import')
  const download = page.waitForEvent('download')
  await page.getByTestId('export-json').click()
  expect((await download).suggestedFilename()).toBe('ruvo-export.json')
})

e2e('a new password signs out the other browser, and only its owner ends an account', async ({ page, address }) => {
  await signUp(page, 'leaving')
  const elsewhere = await page.context().browser()?.newContext({ baseURL: address })
  const other = await elsewhere?.newPage()
  if (!other) throw new Error('There is no second browser.')
  await other.goto('/login')
  await other.getByTestId('login-login').fill('leaving')
  await other.getByTestId('login-password').fill('reads a lot')
  await other.getByTestId('login-submit').click()
  await other.waitForURL('**/home')

  await page.goto('/settings/account')
  await page.getByTestId('account-session').waitFor()
  await page.getByTestId('account-change-password').click()
  await page.getByTestId('account-confirm').fill('reads a lit')
  await page.getByTestId('account-new-password').fill('reads a lot more')
  await page.getByTestId('account-submit').click()
  await page.getByText('This password is not right.').waitFor()
  await page.getByTestId('account-confirm').fill('reads a lot')
  await page.getByTestId('account-submit').click()
  await page.getByText('Your password was changed.').waitFor()
  await other.goto('/home')
  await other.waitForURL('**/welcome')
  await elsewhere?.close()

  // The server takes a new password, but its answer gets lost: the next try finds out.
  await page.route('**/api/me/password', route => route.fetch().then(() => route.abort('internetdisconnected')), { times: 1 })
  await page.route('**/api/me/security', route => route.abort('internetdisconnected'), { times: 1 })
  await page.getByTestId('account-change-password').click()
  await page.getByTestId('account-confirm').fill('reads a lot more')
  await page.getByTestId('account-new-password').fill('reads the most')
  await page.getByTestId('account-submit').click()
  await page.getByText('No connection.').waitFor()
  await page.getByTestId('account-submit').click()
  await page.getByTestId('account-new-password').waitFor({ state: 'detached' })

  await page.getByTestId('account-delete').click()
  await page.getByTestId('account-confirm').fill('reads the most')
  await page.getByTestId('account-submit').click()
  await page.waitForURL('**/welcome')
  await page.getByText('Your account will be erased in 30 days.').waitFor()
})

e2e('two quick presses unblock one reader, not also the next, who has moved up', async ({ page, otherPage }) => {
  const call = await signUp(page, 'forgiving')
  for (const name of ['noisy', 'nosy']) {
    const other = await signUp(otherPage, name)
    await call('POST', '/me/blocks', { userId: (await other('GET', '/me')).id })
  }

  await page.goto('/settings/blocked')
  const button = page.getByRole('button', { name: 'Unblock' }).first()
  await button.hover()
  for (const clickCount of [1, 2]) {
    await page.mouse.down({ clickCount })
    await page.mouse.up({ clickCount })
    await page.getByText('was unblocked.').waitFor()
  }
  await page.reload()
  await page.getByTestId('blocked-reader').waitFor()
})

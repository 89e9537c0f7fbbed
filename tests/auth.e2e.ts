/*
 * Walks through registration, onboarding, password resets and failed starts in a real browser with
 * a running server. Requests from outside the browser set up accounts and play a second device, so
 * their sessions are separate from the one in the page. Lost connections are imitated by
 * intercepting requests, and the reset links come from mails written to a folder. Each test uses
 * its own email address, which keeps the mails and accounts of the tests apart.
 */
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, inject, vi } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { goalYear } from '@/utils/reading/goals'
import { e2e } from './support/e2e'
import { signUp } from './support/reader'

/** Sends a request from outside the browser of the test, like another device. */
async function call(address: string, path: string, body?: object, cookie = '') {
  // `fetch` runs in Node and knows nothing of the browser's cookies, so a session exists only if
  // `cookie` is passed. A body makes it a POST, and without one it is a GET.
  return fetch(`${address}/api${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { 'Content-Type': 'application/json', 'X-Ruvo': '1', Cookie: cookie },
    body: body && JSON.stringify(body),
  })
}

/** An export with a line break in a review, numbers wrapped as formulas, and a comma in a title. */
const goodreadsExport = `Book Id,Title,Author,ISBN,ISBN13,My Rating,Date Read,Date Added,Exclusive Shelf,My Review
1,"Tide, and Other Stories",Eva Storm,"=""0000000002""","=""9780000000002""",4,2024/02/28,2024/01/02,read,"Wet,
but fine"
2,The Quiet Harbour,Mara Linden,"=""""","=""""",0,,2024/01/04,to-read,
3,,,"=""""","=""""",0,,2024/01/04,to-read,
`

e2e('signs up a new reader with the onboarding answers and imported books', async ({ page }) => {
  await page.goto('/')
  await page.getByTestId('welcome-start').click()
  // Two genres aren't enough to continue. The third, picked below, enables the button.
  for (const genre of ['poetry', 'crime']) await page.getByTestId(`genre-${genre}`).click()
  expect(await page.getByTestId('genres-next').isDisabled()).toBe(true)
  await page.getByTestId('genre-fantasy').click()
  await page.getByTestId('genres-next').click()

  await page.getByRole('button', { name: 'More books' }).click()
  // The goal of 25 must survive a reload although there is no account yet, so the answers are kept
  // in the browser until then.
  await page.reload()
  await page.getByText('25', { exact: true }).waitFor()
  await page.getByTestId('goal-next').click()
  await page.getByTestId('notify-skip').click()

  // The spaces and capitals are there on purpose: the saved name has to become 'new.reader'.
  await page.getByTestId('account-username').fill(' New.Reader ')
  await page.getByTestId('account-email').fill('new@reader.example')
  // Has 9 characters, one fewer than required. The next attempt has 11.
  await page.getByTestId('account-password').fill('too short')
  await page.keyboard.press('Enter')
  await page.getByText('Choose a password of at least 10 characters.').waitFor()
  await page.getByTestId('account-password').fill('long enough')
  await page.keyboard.press('Enter')

  await page.getByTestId('import-goodreads').waitFor()
  // The stored answers are removed once the account exists, so they can't turn up for another
  // reader in the same browser.
  expect(await page.evaluate(() => localStorage.getItem('ruvo.onboarding'))).toBeNull()

  // The answers are still there after going back, and can be changed.
  await page.goBack()
  // Going back from the import leads straight to the reminder step and skips the account form,
  // which has done its work.
  await page.getByTestId('notify-skip').waitFor()
  await page.goBack()
  await page.getByText('25', { exact: true }).waitFor()
  // Raises the goal from 25 to 26 after the account was made. The check of the plan below
  // therefore proves that a late change reaches the server as well.
  await page.getByRole('button', { name: 'More books' }).click()
  await page.getByTestId('goal-next').click()
  await page.getByTestId('notify-skip').click()

  await page.getByTestId('import-file').setInputFiles({
    name: 'history.csv', mimeType: 'text/csv', buffer: Buffer.from(goodreadsExport),
  })
  // The export has three rows, but the last one has neither title nor author, so 2 books remain.
  await page.getByRole('button', { name: 'Add 2 books' }).click()
  await page.waitForURL('/home')

  // `page.request` shares the cookies of the browser, so these calls are made as the new reader.
  const load = async (path: string) => (await page.request.get(`/api${path}`, { headers: { 'X-Ruvo': '1' } })).json()
  // Polls, because the settings may still be on their way to the server when the home page opens.
  await expect.poll(() => load('/me')).toMatchObject({
    username: 'new.reader',
    settings: { onboarded: true, favouriteGenres: ['fantasy', 'crime', 'poetry'], reminderEnabled: false },
  })
  expect(await load(`/goals/plan?year=${goalYear()}&today=${dayKey()}`)).toMatchObject({ booksPerYear: 26 })
  expect(await load('/library')).toHaveLength(2)
  // The onboarding must not come back: a step back from home ends at home again.
  await page.goBack()
  await page.waitForURL('/home')
  await page.getByTestId('nav-kast').click()
  await page.getByRole('button', { name: 'Tide, and Other Stories, Eva Storm' }).waitFor()
})

e2e('replaces a forgotten password through an emailed link that works once, and ends other sign-in sessions', async ({ page, address }) => {
  const account = { email: 'lost@reader.example', username: 'lost', displayName: 'Lost', password: 'the old password' }
  const signedUp = await call(address, '/auth/register', account)
  // Keeps the name and value of each cookie and drops attributes such as the path, which don't
  // belong in a request header.
  const otherCookie = signedUp.headers.getSetCookie().map(cookie => cookie.split(';')[0]).join('; ')
  // Shows that the session works before the reset. Without this, the 401 further down would prove
  // nothing.
  expect((await call(address, '/me', undefined, otherCookie)).status).toBe(200)

  await page.goto('/login')
  await page.getByRole('link', { name: 'Forgot your password?' }).click()
  await page.getByTestId('forgot-email').fill(account.email)
  const send = page.getByTestId('forgot-submit')
  // Only the first request fails, so the second press of Enter gets through.
  await page.route('**/api/auth/password-reset', route => route.abort('internetdisconnected'), { times: 1 })
  await send.press('Enter')
  await page.getByText('No connection.').waitFor()
  // The focus has to stay on the button after the failure, since the next key press goes to
  // whatever has the focus.
  expect(await send.evaluate(button => button === document.activeElement)).toBe(true)
  await page.keyboard.press('Enter')
  await page.getByTestId('forgot-sent').waitFor()
  const link = await linkMailedTo(account.email)

  // The extra parameter shows that only the token disappears from the address. The rest of the
  // query is kept.
  await page.goto(`${link}&season=summer`)
  const password = page.getByTestId('reset-password')
  // The spaces around the password are part of it. The sign-in below needs them too, whereas the
  // username may be typed with spaces and a capital.
  await password.fill(' a new password ')
  expect(new URL(page.url()).search).toBe('?season=summer')
  await page.getByTestId('reset-submit').click()
  await page.getByRole('link', { name: 'Go to sign in' }).click()
  expect((await call(address, '/me', undefined, otherCookie)).status).toBe(401)

  await page.getByTestId('login-login').fill(' Lost ')
  await page.getByTestId('login-password').fill(account.password)
  await page.keyboard.press('Enter')
  await page.getByText('That email or password isn\'t right.').waitFor()
  await page.getByTestId('login-password').fill(' a new password ')
  await page.keyboard.press('Enter')
  // This account was registered without the onboarding, so signing in leads to the import step
  // instead of home.
  await page.waitForURL('/onboarding/import')

  // The same link again, now used up. The form still opens, and the refusal comes when the
  // password is sent.
  await page.goto(link)
  await password.fill('yet another password')
  await page.getByTestId('reset-submit').click()
  await page.getByText('This link has expired. Ask for a new one.').waitFor()
})

e2e('offers the sign-in page if the connection breaks while a new password is saved, even if another reader is signed in', async ({
  page, address,
}) => {
  const account = { email: 'cut@reader.example', username: 'cut', displayName: 'Cut', password: 'the old password' }
  // Registers outside the browser, so that the page can be signed in as a different reader,
  // 'sister'.
  await call(address, '/auth/register', account)
  await signUp(page, 'sister')
  await page.goto('/reset-password')
  await page.getByText('Ask for a new link').click()
  await page.getByTestId('forgot-email').fill(account.email)
  await page.getByTestId('forgot-submit').click()
  await page.getByTestId('forgot-sent').waitFor()
  await page.goto(await linkMailedTo(account.email))
  await page.getByTestId('reset-password').fill('a new password')
  await page.route('**/api/auth/password-reset/confirm', async route => {
    // Lets the server handle the request and then drops the answer. The password is saved, but the
    // page can't know that.
    await route.fetch()
    await route.abort('internetdisconnected')
  }, { times: 1 })
  const save = page.getByTestId('reset-submit')
  await save.click()
  await page.getByText('Your new password may already be saved.').waitFor()
  // The second attempt reaches the server with a token that is already used. The page must keep
  // saying that the password may be saved, as a mere refusal would mislead the reader.
  await save.click()
  await save.waitFor({ state: 'detached' })
  await page.getByText('Your new password may already be saved.').waitFor()
  await page.getByText('Go to sign in').click()

  await page.getByTestId('login-login').fill('cut')
  // Signing in with the new password proves that the first attempt did save it.
  await page.getByTestId('login-password').fill('a new password')
  await page.keyboard.press('Enter')
  await page.waitForURL('/onboarding/import')
})

e2e('opens the page of a link after a retry if loading the reader failed first', async ({ page, address }) => {
  const account = { email: 'unlucky@reader.example', username: 'unlucky', displayName: 'Unlucky', password: 'a bad moment' }
  await call(address, '/auth/register', account)
  const openAfterFailedStart = async (path: string) => {
    await page.route('**/api/me', route => route.abort('internetdisconnected'))
    await page.goto(path)
    const retry = page.getByTestId('launch-error').getByRole('button')
    await retry.waitFor()
    // The block lasts until it is lifted here. That must happen before the click, or the retry
    // would fail as well.
    await page.unroute('**/api/me')
    await retry.click()
  }

  await openAfterFailedStart('/reset-password?token=1')
  await page.getByTestId('reset-password').waitFor()
  await openAfterFailedStart('/v/unlucky')
  // Nobody is signed in yet, so the link leads to the welcome page. Its target is remembered and
  // opened after the sign-in.
  await page.waitForURL('/welcome')
  await page.getByText('I already have an account').click()
  await page.getByTestId('login-login').fill(account.username)
  await page.getByTestId('login-password').fill(account.password)
  await page.keyboard.press('Enter')
  await page.waitForURL('/buddy/u/unlucky')
  // Sign-in pages in the history now redirect to home, and going back still leads beyond them.
  for (const path of ['/home', '/home', '/reset-password']) {
    await page.goBack()
    await page.waitForURL(path)
  }

  await openAfterFailedStart('/top5')
  // `page.url()` doesn't wait, so the path is read only once this element is gone. By then the
  // year has been added to the address.
  await page.locator('#l0').waitFor({ state: 'detached' })
  expect(new URL(page.url()).pathname).toMatch(/^\/top5\/\d{4}$/)

  await page.route('**/api/me', route => route.abort('internetdisconnected'))
  await page.goto('/nowhere')
  const wayHome = page.getByRole('button', { name: 'Go to Home' })
  await wayHome.waitFor()
  // The unknown page appears even though the reader couldn't be loaded. Home does need the reader,
  // so the connection is restored before the click.
  await page.unroute('**/api/me')
  await wayHome.click()
  await page.getByRole('heading', { name: 'Unlucky' }).waitFor()
})

/**
 * `vi.waitFor` runs the function again whenever it throws, for up to 5 seconds, so a mail that
 * hasn't been written yet only causes another try.
 */
const linkMailedTo = (email: string) => vi.waitFor(async () => {
  const folder = inject('outbox')
  const mails = await Promise.all((await readdir(folder)).map(name => readFile(join(folder, name), 'utf8')))
  // Takes the first mail to this address, so a test that asks for two links for one account would
  // get either of them. The link ends at the first white space.
  const link = mails.find(mail => mail.includes(`To: ${email}`))?.match(/http\S+reset-password\S+/)
  if (!link) throw new Error(`There is no link for ${email}.`)
  return link[0]
}, 5000)

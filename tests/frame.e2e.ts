/*
 * Tests what surrounds the single pages: scroll position, syncing between devices and windows, and
 * enlarged text. The syncing tests change data in one place and wait for it to appear in another,
 * without reloading there. They first wait for the old value or an open stream, because a change
 * made too early would be part of the first load and prove nothing.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

e2e('restores the scroll position after going back', async ({ page }) => {
  await signUp(page, 'turnsback')
  // A low window, so that the page has to scroll to reach the last card.
  await page.setViewportSize({ width: 390, height: 500 })
  await page.goto('/home')
  await page.locator('#l0').waitFor({ state: 'detached' })
  const scrollPosition = () => page.locator('.panel').evaluate(panel => Math.round(panel.scrollTop))
  await page.getByText('Month', { exact: true }).scrollIntoViewIfNeeded()
  const positionBefore = await scrollPosition()
  // At zero, the comparison after going back would succeed even if nothing was restored.
  expect(positionBefore).toBeGreaterThan(0)

  await page.getByTestId('nav-search').click()
  await page.waitForURL('/search')
  await page.goBack()
  await expect.poll(scrollPosition).toBe(positionBefore)
})

e2e('shows changes from another device without replacing text that is being typed', async ({ page, otherPage }) => {
  const call = await signUp(page, 'twodevices')
  const emma = await addBook(call, 'Emma', { status: 'reading' })
  const login = { login: 'twodevices', password: 'reads a lot' }
  // Requests of a page share the cookies of its browser context, so this logs in the second device
  // without the form.
  await otherPage.request.post('/api/auth/login', { data: login, headers: { 'X-Ruvo': '1' } })

  // Home shows the change at once.
  const streamOpened = otherPage.waitForResponse('**/api/social/stream')
  await otherPage.goto('/home')
  await streamOpened
  await otherPage.getByTestId('home-today').getByText('20 min').waitFor()
  await call('PATCH', '/me/settings', { dailyGoalMinutes: 45 })
  await otherPage.getByTestId('home-today').getByText('45 min').waitFor()

  // Other pages show it when the reader returns to the tab.
  await otherPage.goto('/shelf/list')
  await otherPage.getByText('Reading 1', { exact: true }).waitFor()
  await whileTabIsHidden(otherPage, () => call('PATCH', `/library/${emma.id}`, { status: 'read', localDate: dayKey() }))
  await otherPage.getByText('Reading 0', { exact: true }).waitFor()
  await otherPage.getByText('Read 1', { exact: true }).waitFor()

  await otherPage.goto('/settings/profile')
  await otherPage.getByTestId('profile-bio').fill('I read wh')
  await whileTabIsHidden(otherPage, () => call('PATCH', '/me', { displayName: 'Two Devices', bio: 'Reads.' }))
  // Wait for the new name first. It shows that the update has arrived, so the check of the bio
  // can't succeed merely by being too early.
  await expect.poll(() => otherPage.getByTestId('profile-name').inputValue()).toBe('Two Devices')
  expect(await otherPage.getByTestId('profile-bio').inputValue()).toBe('I read wh')

  await otherPage.setViewportSize({ width: 820, height: 1180 })
  await otherPage.goto(`/book/${emma.book.id}`)
  const others = otherPage.getByTestId('book-more-by')
  await others.getByText('Persuasion').first().waitFor()
  await whileTabIsHidden(otherPage, () => addBook(call, 'Persuasion', { status: 'tbr' }))
  await others.getByText('TBR').waitFor()
})

/**
 * Makes the page believe that it is in the background during the change, and then that the reader
 * has returned. The change is complete before the page turns visible, so whatever it fetches then
 * is up to date.
 */
async function whileTabIsHidden(page: Page, change: () => Promise<unknown>) {
  const setVisibility = (state: DocumentVisibilityState) => page.evaluate(state => {
    // These properties on the document itself hide the browser's own values until the next
    // navigation. They must be configurable, since the second call would otherwise throw when it
    // redefines them. The browser sends no event for this, so it is dispatched by hand.
    Object.defineProperties(document, {
      hidden: { value: state === 'hidden', configurable: true },
      visibilityState: { value: state, configurable: true },
    })
    document.dispatchEvent(new Event('visibilitychange'))
  }, state)
  await setVisibility('hidden')
  await change()
  await setVisibility('visible')
}

e2e('syncs settings between eight open windows without the server', async ({ page }) => {
  await signUp(page, 'eightwindows')
  // All eight windows belong to one browser context and thus share its login and storage.
  const windows = [page, ...await Promise.all(Array.from({ length: 7 }, () => page.context().newPage()))]
  for (const window of windows) {
    await window.goto('/home')
    await window.getByTestId('home-today').getByText('20 min').waitFor()
  }

  const [one, other] = windows as [Page, Page]
  const pageTurn = (window: Page) => window.getByTestId('settings-page-turn')
  const streams: string[] = []
  for (const window of [one, other]) {
    // Registered before the navigation, so that a stream opened while the page loads is recorded
    // too.
    window.on('request', request => { if (request.url().endsWith('/stream')) streams.push(request.url()) })
    await window.goto('/settings')
  }
  await pageTurn(one).click()
  await expect.poll(() => pageTurn(other).getAttribute('aria-checked')).toBe('false')
  // No stream was requested by either window, so the setting must have reached the other one by
  // another way.
  expect(streams).toEqual([])
})

e2e('doesn\'t cut off buttons at twice the text size', async ({ page }) => {
  // Only mobile browsers enlarge text without the layout.
  const phone = await page.context().newCDPSession(page)
  await phone.send('Emulation.setDeviceMetricsOverride', { width: 390, height: 844, deviceScaleFactor: 1, mobile: true })
  const expectWholeButtons = async (path: string) => {
    await page.goto(path)
    await page.locator('#l0').waitFor({ state: 'detached' })
    await page.addStyleTag({ content: 'body { -webkit-text-size-adjust: 200% !important }' })
    // Returns the labels of buttons that end beyond the right edge of the window, or whose content
    // is wider than the button itself, for example a 130 pixel label in a 120 pixel `.btn`. Tabs
    // are left out. The labels make a failure readable.
    const cutOffButtons = () => page.locator('main :is(a, button):not([role=tab])').evaluateAll(buttons => buttons
      .filter(button => button.getBoundingClientRect().right > innerWidth
        || (button.matches('.btn') && button.scrollWidth > button.clientWidth))
      .map(button => button.textContent || button.ariaLabel))
    await expect.poll(cutOffButtons, { message: path }).toEqual([])
  }

  await expectWholeButtons('/welcome')
  const call = await signUp(page, 'weakeyes')
  await call('PATCH', '/me/settings', { locale: 'de' })
  for (const path of ['/home', '/shelf', '/settings']) await expectWholeButtons(path)
})

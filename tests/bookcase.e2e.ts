/*
 * These tests drive the bookcase at /shelf by touch, mouse and keyboard, and compare what it shows
 * with what the API returns. Readers and books are made through the function that signUp resolves
 * to, so a test starts at the action it is about. The checks on the bookcase go through
 * shownBooks, which leaves out the hidden parts of the pager. Several steps wait for a text, a
 * dialog or the focus first, because the page updates after the action has returned.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

/**
 * The locator is evaluated anew at each use, so it follows the pager when another case is turned
 * to. Its order is that of the document, and data-slot tells the place.
 */
const shownBooks = (page: Page) => page.locator('.pager [aria-hidden="false"] [data-id]')

/** Titles of the books in the bookcase by slot. */
const titlesBySlot = (page: Page) => shownBooks(page).evaluateAll(books =>
  Object.fromEntries(books.map(book => [book.getAttribute('data-slot'), book.getAttribute('aria-label')?.split(',')[0]])))

/**
 * The index counts from 0, while the message counts from 1. The box is relative to the viewport,
 * as touch events need it, so the result is outdated once the page scrolls or changes size.
 */
const centreOf = async (page: Page, index: number) => {
  const box = await shownBooks(page).nth(index).boundingBox()
  if (!box) throw new Error(`The bookcase shows no book number ${index + 1}`)
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
}

/**
 * The three books share a finishing day, and the tests rely on the last one added coming first:
 * Persuasion in slot 0, Emma in 1, Dracula in 2. Waiting for the third book ensures that all of
 * them are there before a test touches the bookcase.
 */
async function readerWithBooks(page: Page, name: string) {
  const call = await signUp(page, name)
  for (const title of ['Dracula', 'Emma', 'Persuasion']) {
    await addBook(call, title, { status: 'read', finishedOn: dayKey() })
  }
  await page.goto('/shelf')
  await shownBooks(page).nth(2).waitFor()
  return call
}

e2e('moves a book by touch without scrolling the page, and undoes the move', async ({ page }) => {
  const call = await readerWithBooks(page, 'carrier')
  await page.setViewportSize({ width: 390, height: 500 })
  // Playwright's own touchscreen can tap but not drag, so the touches go through the DevTools
  // protocol, which ties this test to Chromium.
  const cdp = await page.context().newCDPSession(page)
  await cdp.send('Emulation.setTouchEmulationEnabled', { enabled: true })
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number, y: number }[]) =>
    cdp.send('Input.dispatchTouchEvent', { type, touchPoints })

  // At first the launch screen covers the page and would take the touch.
  await page.locator('#l0').waitFor({ state: 'detached' })
  // Measured after the resize and after the launch screen has gone, since both points have to
  // match the final layout.
  const [from, to] = [await centreOf(page, 0), await centreOf(page, 2)]
  await touch('touchStart', from)
  // The finger rests until the hint shows that the book is lifted. The moves after it belong to
  // the drag.
  await page.getByTestId('lift-hint').waitFor()
  // The finger goes along an arc: it is about 32 pixels above the start at 0.3, 38 at 0.6, and
  // back at the starting height at 1, right at the x of the third book.
  for (const part of [0.3, 0.6, 1]) {
    await touch('touchMove', { x: from.x + (to.x - from.x) * part, y: from.y - 40 * Math.sin(part * Math.PI) })
  }
  await touch('touchEnd')

  await page.getByText('Order now set to Own order').waitFor()
  // The two books swap places. If the others moved up instead, Emma would be in slot 0 and Dracula
  // in slot 1.
  expect(await titlesBySlot(page)).toEqual({ 0: 'Dracula', 1: 'Emma', 2: 'Persuasion' })
  expect(await page.getByRole('dialog').count(), 'the drop opens no book').toBe(0)
  expect(await page.locator('.body').evaluate(body => body.scrollTop)).toBe(0)
  expect(await call('GET', '/shelf/settings')).toMatchObject({ sort: 'manual' })

  // Undo has to restore the sort setting as well as the places, and both are polled because they
  // change some time after the click.
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(() => titlesBySlot(page)).toEqual({ 0: 'Persuasion', 1: 'Emma', 2: 'Dracula' })
  await expect.poll(() => call('GET', '/shelf/settings')).toMatchObject({ sort: 'date' })
})

e2e('moves a book to the next shelf with the keyboard, announces its slot, and removes it', async ({ page }) => {
  const call = await readerWithBooks(page, 'typist')
  await shownBooks(page).nth(1).press('Enter')
  const down = page.getByTestId('move-down')
  await down.press('Enter')
  await page.getByText('Emma is in case 1, on shelf 2, place 2').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // Moving down one shelf adds 5 to the slot here: Emma goes from 1 to 6, which is place 2 on
  // shelf 2. Slot 1 stays empty, as the other books keep their places.
  expect(await titlesBySlot(page)).toEqual({ 0: 'Persuasion', 2: 'Dracula', 6: 'Emma' })

  await page.locator('[data-slot="6"]').and(shownBooks(page)).click()
  await page.getByTestId('book-remove').press('Enter')
  // The confirmation has to take the focus by itself, so that a reader with a keyboard lands in
  // it.
  await page.getByRole('alertdialog').locator(':focus').waitFor()
  await page.getByTestId('book-remove-confirm').press('Enter')
  await page.getByText('Emma was removed').waitFor()
  expect(await titlesBySlot(page)).toEqual({ 0: 'Persuasion', 2: 'Dracula' })
  // The book has left the library too, not just the bookcase.
  expect(await call('GET', '/library')).toHaveLength(2)
})

e2e('doesn\'t cut off the shelf tabs after going back to the bookcase', async ({ page }) => {
  await readerWithBooks(page, 'backwards')
  // Lets animations run that depend on the reader's motion preference, so the tabs are tested with
  // them.
  await page.emulateMedia({ reducedMotion: 'no-preference' })
  await page.getByTestId('nav-search').click()
  await page.waitForURL('/search')
  await page.getByTestId('nav-kast').click()
  // A click near its left edge fails if the tab is cut off there.
  await page.getByTestId('tab-read').click({ position: { x: 2, y: 20 }, trial: true })
})

e2e('reaches and opens every custom shelf with the arrow on a phone', async ({ page }) => {
  const call = await signUp(page, 'sorter')
  const names = ['Autumn', 'Winter', 'Spring', 'Summer by the sea', 'Lent']
  for (const name of names) await call('POST', '/shelves', { name, userBookIds: [] })
  await page.goto('/shelf')
  for (const name of names) {
    const tab = page.getByRole('tab', { name })
    // Gives the centre of the tab if a click there would hit it, and null otherwise. For a point
    // outside the viewport elementFromPoint returns null, and contains(null) is false, so a tab
    // that is scrolled away counts as hidden, just like a covered one.
    const visibleCentre = () => tab.evaluate(chip => {
      const { x, y, width, height } = chip.getBoundingClientRect()
      const centre = { x: x + width / 2, y: y + height / 2 }
      return chip.contains(document.elementFromPoint(centre.x, centre.y)) ? centre : null
    })
    let centre = await visibleCentre()
    while (!centre) {
      await page.getByTestId('shelves-more').click()
      centre = await visibleCentre()
    }
    // Playwright's click() would scroll the tab into view first.
    await page.mouse.click(centre.x, centre.y)
    await tab.and(page.locator('[aria-selected="true"]')).waitFor()
  }
})

e2e('keeps the books of a custom shelf when more are added', async ({ page }) => {
  const call = await readerWithBooks(page, 'arranger')
  const book = (title: string) => page.getByTestId('shelf-book').filter({ hasText: title })
  await page.getByTestId('new-shelf').click()
  // The spaces around the name have to be gone when the shelf is stored: the API is expected to
  // return 'Summer'.
  await page.getByTestId('shelf-name').fill(' Summer ')
  await book('Emma').click()
  await page.getByTestId('shelf-save').click()
  await page.getByText('Shelf made').waitFor()
  const tab = page.getByRole('tab', { name: 'Summer' })
  await tab.and(page.locator('[aria-selected="true"]')).waitFor()

  // The tab is selected already, so this click opens the shelf for editing.
  await tab.click()
  await page.getByText('1 book chosen').waitFor()
  await book('Dracula').click()
  await page.getByTestId('shelf-save').click()
  await shownBooks(page).nth(1).waitFor()
  // An array in toMatchObject has to match in length too, so this also shows that saving again
  // made no second shelf. The count of 2 shows that Emma stayed when Dracula was added.
  expect(await call('GET', '/shelves')).toMatchObject([{ name: 'Summer', count: 2 }])

  // Holding the key down opens the shelf, but presses nothing in its sheet.
  await tab.focus()
  // Without a keyboard.up in between, the later calls are sent as repeats of the held key.
  for (let press = 0; press < 20; press++) await page.keyboard.down('Enter')
  const sheet = page.getByRole('dialog', { name: 'Summer' })
  await sheet.getByText('2 books chosen').waitFor()
  await page.keyboard.up('Enter')
  expect(await call('GET', '/shelves')).toHaveLength(1)
  await page.getByTestId('shelf-delete').click()
  await page.getByText('Shelf deleted').waitFor()
  // After the selected shelf is deleted, the tab of read books takes over the selection.
  expect(await page.getByTestId('tab-read').getAttribute('aria-selected')).toBe('true')
})

e2e('updates the side panel when the reader turns to the next case, and keeps the focus on the bookcase', async ({ page }) => {
  const call = await readerWithBooks(page, 'leafer')
  const { items } = await call('GET', '/shelf/books?tab=read')
  // Slot 20 lies in the second case, so the first case begins with items[1] and the next one holds
  // just items[0]. The reload below is needed because this change bypasses the page.
  await call('PUT', '/shelf/place', { tab: 'read', userBookId: items[0].id, slot: 20, layout: items.map(({ id }: { id: string }) => id) })
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.reload()

  const beside = (title: string) => page.getByRole('region', { name: title, exact: true })
  await beside(items[1].book.title).getByRole('button', { name: 'Colour' }).click()
  await page.getByRole('radio').first().waitFor()
  const next = page.getByRole('button', { name: 'Next case' })
  await next.press('Enter')
  await beside(items[0].book.title).getByRole('link', { name: 'View details' }).waitFor()
  // The colour choice that was open for the previous book must not carry over to the new one.
  expect(await page.getByRole('radio').count()).toBe(0)
  expect(await page.locator('.pager').evaluate(pager => pager.contains(pager.ownerDocument.activeElement))).toBe(true)

  await page.getByTestId('book-remove').press('Enter')
  await page.getByTestId('book-remove-confirm').press('Enter')
  // The removed book was the last in its case, so the focus has to go to the pager itself.
  await page.locator('.pager:focus').waitFor()
})

/*
 * Checks how reading progress is typed, stored and sent: in pages, percentages and minutes, online
 * and offline, and through changes of page count, status and rereads. A test usually prepares a
 * reader and a book through the API function that signUp returns, works in the page as a reader
 * would, and then reads the library entry back through the same function. Polling covers saves
 * that reach the server after the page has moved on. Network routes decide which requests fail,
 * hang or wait, and must be in place before the click that sends them.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { dayKey, parseDayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

/**
 * Computed once when the module loads, and shared by the requests and the expected dates below.
 */
const today = dayKey()

/** Signs up a reader with an audiobook without a page count. */
async function openAudiobook(page: Page, username: string) {
  const call = await signUp(page, username)
  // The book is entered by hand without a page count, so its progress starts as a percentage.
  // Tests that need pages have to supply a count first.
  const book = await call('POST', '/books/manual', {
    title: 'The Long Listen', author: 'Mara Linden', isbn: '9780000000019', format: 'audio', status: 'reading', localDate: today,
  })
  return { call, id: book.id }
}

e2e('saves the progress of an audiobook in percent, then in pages, and finishes it', async ({ page }) => {
  const { call, id } = await openAudiobook(page, 'progress')
  // Picks four fields in a fixed order, so that one array comparison covers the whole state of the
  // entry.
  const progress = async () => {
    const { progressPage, percent, minutesTotal, status } = await call('GET', `/library/${id}`)
    return [progressPage, percent, minutesTotal, status]
  }

  await page.goto(`/reading/${id}/progress`)
  await page.getByLabel('percent read', { exact: true }).fill('40')
  await page.getByTestId('minutes-input').fill('7')
  // The button adds to the typed value: 7 becomes 12, which is the total expected below. The page
  // stays 0 because 40% can't be turned into a page without a page count.
  await page.getByRole('button', { name: 'More reading time' }).click()
  await page.getByTestId('save-progress').click()
  await page.waitForURL('/home')
  await expect.poll(progress).toEqual([0, 40, 12, 'reading'])

  await page.goto(`/reading/${id}/progress`)
  await page.getByText('was 40%').waitFor()
  await page.getByRole('tab', { name: 'E-book' }).click()
  // The dot is a thousands separator here, not a decimal point: "1.250" has to become 1250 pages.
  await page.getByTestId('page-count').fill('1.250')
  await page.keyboard.press('Enter')
  await page.getByText('of 1,250 pages').waitFor()
  await page.getByTestId('page-input').fill('120')
  await page.getByTestId('minutes-input').fill('30')
  // Finishing overrides the typed page: 120 is dropped in favour of the last page, 1250, at 100%.
  // The minutes do count, and add up with the earlier save to 12 + 30 = 42.
  await page.getByRole('button', { name: 'Finished the book' }).click()
  await page.waitForURL(`/reading/${id}/finished`)
  expect(await progress()).toEqual([1250, 100, 42, 'read'])
})

e2e('keeps progress that was typed offline, shows it on home, and sends it later', async ({ page }) => {
  const call = await signUp(page, 'deadline')
  const { id } = await addBook(call, 'Dracula', { status: 'reading' })
  const path = `**/api/library/${id}/progress`
  // Blocks the progress address of this book alone, so other requests still reach the server while
  // the entry has to be kept on the device.
  await page.route(path, route => route.abort('internetdisconnected'))
  await page.goto(`/reading/${id}/progress`)
  await page.getByTestId('page-input').fill('33')
  await page.getByTestId('minutes-input').fill('12')
  await page.getByTestId('save-progress').click()
  await page.waitForURL('/home')
  await page.getByTestId('offline-banner').waitFor()
  await page.getByTestId('home-book').getByText('33').waitFor()
  // The banner already tells the reader about the connection, so no toast may appear as well.
  expect(await page.getByTestId('toast').count()).toBe(0)

  await page.unroute(path)
  await page.reload()
  // A stamp takes 20 minutes, so the 12 kept minutes leave 8. The number must still be right after
  // the reload.
  await page.getByText('8 minutes to your stamp').waitFor()
  await page.getByTestId('home-book').getByText('33').waitFor()
  expect(await call('GET', `/library/${id}`)).toMatchObject({ progressPage: 33, minutesTotal: 12 })
})

e2e('keeps the position from another device when minutes without a page arrive late', async ({ page }) => {
  const call = await signUp(page, 'twohanded')
  const { id } = await addBook(call, 'Emma', { status: 'reading' })
  const path = `**/api/library/${id}/progress`
  await page.route(path, route => route.abort('internetdisconnected'))
  await page.goto(`/reading/${id}/progress`)
  // The page field is left untouched. The entry must therefore travel as minutes without a page,
  // or it would set the position back to 0 when it arrives.
  await page.getByTestId('minutes-input').fill('12')
  await page.getByTestId('save-progress').click()
  await page.waitForURL('/home')
  await page.getByTestId('offline-banner').waitFor()
  // Stands for the other device: it moves the position to 60 while the entry with 12 minutes is
  // still waiting. It adds 0 minutes, so the expected total of 12 can come from the waiting entry
  // alone.
  await call('POST', `/library/${id}/progress`, { page: 60, minutes: 0, localDate: today })

  // There is no reload here, so the open app has to send the waiting entry by itself.
  await page.unroute(path)
  await expect.poll(() => call('GET', `/library/${id}`)).toMatchObject({ progressPage: 60, minutesTotal: 12 })
  await page.getByTestId('home-book').getByText('60').waitFor()
})

e2e('saves a typed page count together with the progress', async ({ page }) => {
  const { call, id } = await openAudiobook(page, 'counter')
  // Turns the audiobook into a paper book that still has no page count, which makes the progress
  // page ask for one.
  await call('PATCH', `/library/${id}`, { format: 'paper', localDate: today })
  await page.goto(`/reading/${id}/progress`)
  await page.getByTestId('page-count').fill('400')
  await page.getByTestId('save-progress').click()
  await page.waitForURL('/home')
  await expect.poll(async () => (await call('GET', `/library/${id}`)).pageCount).toBe(400)
})

e2e('keeps typed progress when "More options" opens, but discards it when the page closes', async ({ page }) => {
  const call = await signUp(page, 'undecided')
  const { id } = await addBook(call, 'Emma', { status: 'reading' })
  // Input values are strings, so the expectations below compare with '120' and '0' rather than
  // numbers.
  const typedValues = async () => [await page.getByTestId('page-input').inputValue(), await page.getByTestId('minutes-input').inputValue()]
  const typeAndOpenOptions = async () => {
    await page.getByTestId('page-input').fill('120')
    await page.getByTestId('minutes-input').fill('25')
    await page.getByRole('link', { name: 'More options' }).click()
    await page.getByTestId('started-row').waitFor()
  }
  await page.goto('/home')
  await page.getByTestId('home-book').getByRole('link', { name: 'Emma', exact: true }).click()
  await typeAndOpenOptions()
  await page.getByRole('button', { name: 'Done' }).click()
  await page.getByTestId('progress-close').waitFor()
  expect(await typedValues()).toEqual(['120', '25'])
  // Closing the options must give the focus back to the link that opened them, for readers who use
  // a keyboard.
  expect(await page.evaluate(() => document.activeElement?.textContent?.trim())).toBe('More options')
  // Closing the page, unlike opening the options, throws the typed values away. Opening it again
  // must show zeros.
  await page.getByTestId('progress-close').click()
  await page.getByTestId('home-book').getByRole('link', { name: 'Emma', exact: true }).click()
  await page.getByTestId('progress-close').waitFor()
  expect(await typedValues()).toEqual(['0', '0'])

  await typeAndOpenOptions()
  await page.getByRole('tab', { name: 'Finished' }).click()
  await page.getByTestId('finished-row').waitFor()
  // Leaves the options with the browser's back button this time, where the first round used
  // "Done". The typed values have to survive both ways.
  await page.goBack()
  await page.getByTestId('save-progress').click()
  await page.waitForURL('/home')
  // The status chosen in the options wins over the typed page: the book stays at 100% instead of
  // falling back to page 120, while the 25 typed minutes are still added.
  await expect.poll(() => call('GET', `/library/${id}`)).toMatchObject({ status: 'read', percent: 100, minutesTotal: 25 })
})

e2e('asks for the page count if the typed page is higher than the known count', async ({ page }) => {
  const call = await signUp(page, 'thick')
  const { id } = await addBook(call, 'Emma', { status: 'reading' })
  const storedPages = async () => {
    const { progressPage, pageCount } = await call('GET', `/library/${id}`)
    return [progressPage, pageCount]
  }
  // Sets a known count of 470, so that page 520 below can't be right without a new count.
  await call('PATCH', `/library/${id}`, { pageCount: 470, localDate: today })
  await page.goto(`/reading/${id}/progress`)
  await page.getByTestId('page-input').fill('520')
  await page.getByTestId('page-input').press('Enter')
  await page.getByTestId('page-count').waitFor()
  await page.getByTestId('save-progress').click()
  // The first attempt to save must send nothing. It moves the focus to the count field instead,
  // and the server still has page 0 of 470.
  expect(await page.getByTestId('page-count').evaluate(input => input === document.activeElement)).toBe(true)
  expect(await storedPages()).toEqual([0, 470])
  await page.getByTestId('page-count').fill('610')
  await page.getByTestId('save-progress').click()
  await page.waitForURL('/home')
  await expect.poll(storedPages).toEqual([520, 610])

  await page.goto(`/reading/${id}/session`)
  await page.getByText('Started on p. 520').waitFor()
  await page.getByTestId('session-stop').click()
  await page.getByTestId('change-page-count').click()
  // Keys go to the focused element, so the click before this must put the focus in the count
  // field. The typed number also has to replace the old 610, not follow it.
  await page.keyboard.type('620')
  await page.keyboard.press('Enter')
  await page.getByText('of 620 pages').waitFor()
  await page.getByTestId('end-page').fill('530')
  await page.getByTestId('session-done').click()
  await page.waitForURL('/home')
  // Page and count changed in the same session, so both must arrive: 530 from the end page and 620
  // from the corrected count.
  await expect.poll(storedPages).toEqual([530, 620])
})

e2e('changes the page count of a finished book, and starts a reread', async ({ page }) => {
  const call = await signUp(page, 'again')
  const { id } = await addBook(call, 'Emma', { status: 'read' })
  await page.goto(`/reading/${id}/progress`)
  await page.getByTestId('change-page-count').click()
  await page.keyboard.type('520')
  await page.getByTestId('save-progress').click()
  await page.waitForURL('/home')
  // A finished book stays finished when its count changes: the position moves along to the new
  // last page, 520 of 520.
  await expect.poll(() => call('GET', `/library/${id}`)).toMatchObject({ pageCount: 520, progressPage: 520, percent: 100 })
  // The jump to page 520 is a correction, not reading, so today's recap must not gain pages or
  // minutes.
  expect(await call('GET', `/recap?date=${today}&today=${today}`)).toMatchObject({ pages: 0, minutes: 0 })

  await page.goto(`/reading/${id}/progress`)
  await page.getByTestId('read-again').click()
  await page.getByTestId('page-input').fill('30')
  await page.getByTestId('save-progress').click()
  await page.waitForURL('/home')
  // Matching against an array also checks its length, so the reread has to be the one book on this
  // shelf.
  await expect.poll(() => call('GET', '/library?status=reading')).toMatchObject([{ rereadIndex: 1, progressPage: 30 }])
})

e2e('ends the session of an audiobook at a percentage, and counts it immediately while offline', async ({ page }) => {
  const { call, id } = await openAudiobook(page, 'listener')
  const sessionLink = page.getByTestId('home-book').locator(`[href="/reading/${id}/session"]`)
  // Yesterday evening, so that midnight doesn't split the session.
  await page.clock.install({ time: parseDayKey(today).getTime() - 3 * 3_600_000 })
  await page.goto('/home')
  await sessionLink.click()
  await page.getByText('Started at 0%').waitFor()
  // Moves the page's clock ten minutes ahead without waiting, which gives the session its length.
  await page.clock.fastForward(600_000)

  await page.context().setOffline(true)
  await page.getByTestId('session-stop').click()
  // Both numbers are worked out without the server: ten minutes were read, and 20 - 10 leaves ten
  // for the stamp.
  await page.getByText('10 minutes read · 10 more minutes to your stamp').waitFor()
  await page.getByTestId('end-percent').fill('15')
  await page.getByTestId('session-done').click()
  await page.waitForURL('/home')
  await page.getByText('Your session is kept on this device.').waitFor()
  expect(await page.getByTestId('toast').count()).toBe(1)
  await page.getByText('10 minutes to your stamp').waitFor()
  await sessionLink.click()
  // The next session starts where the unsent one ended, so the app has to apply the kept 15% to
  // the book before the server knows about it.
  await page.getByText('Started at 15%').waitFor()

  await page.context().setOffline(false)
  await expect.poll(() => call('GET', `/library/${id}`)).toMatchObject({ percent: 15, minutesTotal: 10 })
})

e2e('changes status and dates at once, and starts a chosen reread when the page is closed', async ({ page }) => {
  const { call, id } = await openAudiobook(page, 'status')
  await page.goto(`/reading/${id}/more`)
  await page.getByTestId('started-row').waitFor()
  // The pattern has no wildcard at its end, so it matches the entry itself but not addresses below
  // it, such as its progress. It steps aside after two requests, which lets the second tap on
  // "Finished" succeed.
  await page.route(`**/api/library/${id}`, route => route.abort('internetdisconnected'), { times: 2 })
  await page.getByRole('tab', { name: 'Finished' }).click()
  await page.getByText('No connection.').waitFor()
  // The failed change must be undone on screen, so the selected tab is "Reading" again.
  expect(await page.getByRole('tab', { selected: true }).textContent()).toContain('Reading')

  await page.getByRole('tab', { name: 'Finished' }).click()
  await page.getByTestId('finished-row').waitFor()
  await page.getByTestId('started-row').press('Enter')
  await page.getByTestId('date-clear').click()
  await page.getByTestId('started-row').getByText('No date yet').waitFor()
  // Clearing the start date must leave the finish date alone, which was set to today when the
  // status changed.
  await expect.poll(() => call('GET', `/library/${id}`)).toMatchObject({ status: 'read', startedOn: null, finishedOn: today })

  await page.getByRole('switch', { name: 'Read again' }).click()
  await page.keyboard.press('Escape')
  // Closing the page starts the reread, which gets an id of its own. The address must therefore
  // end in "progress" without containing the old id.
  await page.waitForURL(url => /progress$/.test(url.pathname) && !url.pathname.includes(id))
  expect(await call('GET', '/library?status=reading')).toMatchObject([{ rereadIndex: 1 }])
})

e2e('starts a chosen reread once when the browser\'s back button is pressed repeatedly', async ({ page }) => {
  const call = await signUp(page, 'rereader')
  const { id } = await addBook(call, 'Emma', { status: 'reading' })
  await page.goto('/home')
  await page.getByTestId('home-book').getByRole('link', { name: 'Emma', exact: true }).click()
  await page.getByTestId('minutes-input').fill('25')
  await page.getByRole('link', { name: 'More options' }).click()
  await page.getByRole('tab', { name: 'Finished' }).click()
  await page.getByTestId('finished-row').waitFor()
  await page.getByRole('switch', { name: 'Read again' }).click()

  // Collects one release function for each reread request that the route below holds back. Its
  // length is also the number of requests sent so far.
  const heldRequests: (() => void)[] = []
  await page.route('**/reread', async route => {
    await new Promise<void>(resolve => { heldRequests.push(resolve) })
    await route.continue()
  })
  await page.goBack()
  // Waits until the first request is pending, so that the next two key presses and steps back fall
  // within the time in which a second reread could start.
  await expect.poll(() => heldRequests.length).toBe(1)
  await page.keyboard.press('Escape')
  await page.goBack()
  heldRequests.forEach(release => release())
  await page.waitForURL(url => /progress$/.test(url.pathname) && !url.pathname.includes(id))
  // The 25 minutes were typed for the first reading and must not be carried over to the reread.
  expect(await page.getByTestId('minutes-input').inputValue()).toBe('0')
  // One step back has to reach home, so the repeated presses may not leave extra entries in the
  // history.
  await page.goBack()
  await page.waitForURL('/home')
  expect(heldRequests).toHaveLength(1)
})

e2e('updates search, home and the bookcase for a DNF book before the server responds', async ({ page }) => {
  const call = await signUp(page, 'quitter')
  await addBook(call, 'Emma', { status: 'reading' })
  // A locator is looked up again on each use, so this one serves both the first visit to the
  // search page and the last.
  const searchResult = page.getByTestId('search-result').filter({ hasText: 'Emma' }).first()

  // Search, the bookcase and home are each opened once while the server still answers, so that
  // their data is loaded before requests start to hang.
  await page.goto('/search?q=emma')
  await searchResult.getByText('Reading').waitFor()
  await page.getByTestId('nav-kast').click()
  await page.getByTestId('tab-reading').click()
  await page.locator('.pager [data-id]').waitFor()
  await page.getByTestId('nav-home').click()
  await page.getByTestId('home-book').getByRole('link', { name: 'Emma', exact: true }).click()
  await page.getByRole('link', { name: 'More options' }).click()
  await page.getByTestId('started-row').waitFor()

  // A handler that neither answers nor continues leaves its request pending. Whatever changes on
  // screen after this has to come from the app's own state, not from a response.
  await page.route('**/api/**', () => {}) // The server never responds.
  await page.getByRole('tab', { name: 'DNF' }).click()
  await page.getByRole('button', { name: 'Done' }).click()
  await page.getByTestId('save-progress').waitFor()
  await page.goBack()
  await page.getByTestId('home-empty').waitFor()
  await page.getByTestId('nav-kast').click()
  await page.getByTestId('shelf-empty').waitFor()
  await page.getByTestId('nav-search').click()
  await searchResult.getByText('DNF').waitFor()
})

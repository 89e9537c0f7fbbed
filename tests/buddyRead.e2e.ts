/*
 * Two readers in separate browsers plan a buddy read and talk about it, and the tests check what
 * one of them sees after the other acts. signUpFriends has to come first, since startBuddyRead
 * invites the other reader as a friend and accepts in their name. The API calls set up what a test
 * isn't about, and the steps under test go through the pages. Live events, lost responses, locked
 * chapters and the scroll position are covered.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { findBook, signUp } from './support/reader'

/**
 * The function for API requests in the name of one reader. Mixing up own and other changes who
 * acts.
 */
type Call = Awaited<ReturnType<typeof signUp>>

/** Signs up two readers, each in their own browser, and makes them friends. */
async function signUpFriends(page: Page, otherPage: Page, names: [string, string]) {
  const [own, other] = [await signUp(page, names[0]), await signUp(otherPage, names[1])]
  const [{ id: ownId }, { id: otherId }] = [await own('GET', '/me'), await other('GET', '/me')]
  // The request names the invited reader, but the acceptance names the one who asked, and it has
  // to come from the other side.
  await own('POST', '/social/friends', { userId: otherId })
  await other('POST', `/social/friends/${ownId}/accept`)
  return { own, other, ownId, otherId }
}

/** Starts a buddy read that the other reader joins. Returns the path of its page. */
async function startBuddyRead({ own, other, otherId }: { own: Call, other: Call, otherId: string }) {
  const { id: bookId } = await findBook(own, 'Emma')
  const today = dayKey()
  const plan = { startsOn: today, chapterCount: 10, paceEnabled: true, lockChapters: true, chaptersPerWeek: 3, today }
  const { id } = await own('POST', '/social/buddy-reads', { bookId, friendIds: [otherId], ...plan })
  await other('POST', `/social/reads/${id}/accept?today=${today}`)
  return `/buddy/read/${id}`
}

/** Saves progress beyond the third chapter. */
async function readThreeChapters(call: Call) {
  // Takes the first book in the library, so it suits a reader who has just the book of the buddy
  // read.
  const [{ id, pageCount }] = await call('GET', '/library')
  // The plan has ten chapters, so three of them end at 30% of the pages. Rounding up keeps the
  // page from falling short of that: 205 pages give 61.5, and so page 62.
  await call('POST', `/library/${id}/progress`, { page: Math.ceil(0.3 * pageCount), minutes: 5, localDate: dayKey() })
}

async function sendMessage(page: Page, text: string) {
  await page.getByTestId('chat-input').fill(text)
  await page.getByTestId('chat-send').click()
}
/**
 * Reads the messages that are there at that moment without waiting, so wait for the last expected
 * one first.
 */
const messageTexts = (page: Page) => page.getByTestId('message').locator('p').allTextContents()

e2e('plans, reads and discusses a buddy read with a friend', async ({ page, otherPage }) => {
  const { own, other, otherId } = await signUpFriends(page, otherPage, ['mara', 'sophie'])
  const { id: bookId } = await findBook(own, 'Emma')
  await otherPage.goto('/buddy')
  await otherPage.getByText('Your friends (1)').waitFor()
  await page.goto(`/buddy/start?book=${bookId}&with=${otherId}`)
  // More than one button may have 'Start' in its name. The four digits of a year pick the one that
  // shows the date.
  await page.getByRole('button', { name: 'Start', exact: false }).filter({ hasText: /\d{4}/ }).click()
  await page.getByRole('button', { name: 'Today' }).click()
  await page.getByTestId('date-done').click()
  await page.getByTestId('start-submit').click()
  await page.getByText('Waiting for sophie to answer.').waitFor()

  // Both messages appear in the other browser without a reload.
  await otherPage.getByRole('button', { name: 'Join' }).click()
  await page.getByText('You and sophie are at the same point.').waitFor()
  await otherPage.getByTestId('buddy-card').click()

  // The text has to appear character for character. If the page took it for HTML or for a
  // template, getByText would not find it.
  const markup = '<img src=x onerror="document.title=1"> <b>Hello</b> {{ 1 }}'
  await sendMessage(page, markup)
  await page.waitForURL(/chat\?topic=0/)
  await otherPage.getByTestId('conversation-0').getByText(markup).waitFor()
  await otherPage.getByTestId('conversation-0').click()
  await otherPage.getByTestId('chat-list').getByText(markup).waitFor()
  await sendMessage(otherPage, 'Hello back')
  await page.getByText('Hello back').waitFor()
  // Both readers have to see the same messages once and in the same order.
  expect([await messageTexts(page), await messageTexts(otherPage)]).toEqual([[markup, 'Hello back'], [markup, 'Hello back']])

  // Messages about a chapter stay hidden until the reader gets there.
  await readThreeChapters(other)
  await otherPage.getByRole('tab', { name: 'Per chapter' }).click()
  await otherPage.getByTestId('chip-3').click()
  await sendMessage(otherPage, 'Poor Harriet!')
  await page.getByRole('tab', { name: 'Per chapter' }).click()
  // The note shows that the chapter view has loaded, so the check below doesn't pass merely
  // because the page is still empty.
  await page.getByTestId('lock-note').getByText(/^Chapters 1 to \d+ open once you get there/).waitFor()
  // Looks through the whole document, so the text must not even be there in a hidden element.
  expect(await page.content()).not.toContain('Poor Harriet')
  // The progress is saved past the page, which has to unlock the chapter without a reload.
  await readThreeChapters(own)
  await page.getByTestId('chip-3').click()
  await page.getByText('Poor Harriet!').waitFor()

  // After both have finished, the conversation stays open.
  for (const call of [own, other]) {
    const [{ id }] = await call('GET', '/library')
    await call('PATCH', `/library/${id}`, { status: 'read', localDate: dayKey() })
  }
  await page.goto('/buddy')
  await page.getByTestId('buddy-card').click()
  await page.getByTestId('conversation-3').getByText('Poor Harriet!').waitFor()
})

e2e('stores a message once if its response was lost and it is sent again', async ({ page, otherPage }) => {
  const friends = await signUpFriends(page, otherPage, ['anna', 'bela'])
  const path = await startBuddyRead(friends)
  // Without live events, only the second attempt shows that the first one arrived.
  const blockedPaths = /\/social\/(stream|reads\/.*\/messages)/
  // This route stays until the end of the test, as the unroute below removes just the other one.
  // Messages still load here, so the conversation can open before the connection fails.
  await page.route(/\/social\/stream/, route => route.abort('internetdisconnected'))
  await page.goto(`${path}/chat?topic=0`)
  await page.getByText('Will you start?', { exact: false }).waitFor()
  await otherPage.goto(`${path}/chat?topic=0`)
  await otherPage.getByText('Will you start?', { exact: false }).waitFor()

  await page.route(blockedPaths, async route => {
    // The server receives and answers the message, but the page gets a network error. Requests
    // other than POST are dropped without reaching the server.
    if (route.request().method() === 'POST') await route.fetch()
    await route.abort('internetdisconnected')
  })
  await sendMessage(page, 'Chapter one!')
  // The unsent message disappears from the list, and its text returns to the input for another
  // attempt.
  await page.getByTestId('message').waitFor({ state: 'detached' })
  await expect.poll(() => page.getByTestId('chat-input').inputValue()).toBe('Chapter one!')
  // Proves that the first attempt was stored. Without this, the test could pass with a message
  // that arrived just once.
  await otherPage.getByText('Chapter one!').waitFor()
  await page.unroute(blockedPaths)
  await page.getByTestId('chat-send').click()
  await page.getByTestId('message').getByText('Chapter one!').waitFor()

  // Without live events, messages from the other reader still appear after a few seconds.
  await sendMessage(otherPage, 'Already?')
  await page.getByText('Already?').waitFor()
  expect([await messageTexts(page), await messageTexts(otherPage)])
    .toEqual([['Chapter one!', 'Already?'], ['Chapter one!', 'Already?']])

  // The block works on the open page of the blocked reader, who is left with their own message.
  await friends.own('POST', '/me/blocks', { userId: friends.otherId })
  await expect.poll(() => messageTexts(otherPage), { message: 'a blocked reader no longer sees the messages of the other' }).toEqual(['Already?'])
})

e2e('keeps the scroll position in a long conversation when earlier messages load', async ({ page, otherPage }) => {
  const friends = await signUpFriends(page, otherPage, ['clara', 'dora'])
  const path = await startBuddyRead(friends)
  const readPath = path.replace('/buddy/read', '/social/reads')
  for (let number = 1; number <= 130; number++) {
    // Sent one after another, so that the numbers match the order in the conversation.
    await friends.other('POST', `${readPath}/messages`, { topic: 0, body: `Line ${number}` })
  }
  await page.goto(`${path}/chat?topic=0`)
  const line = (number: number) => page.getByText(`Line ${number}`, { exact: true })
  await line(130).waitFor()
  const topOf = async (number: number) => (await line(number).boundingBox())?.y ?? 0
  // A long conversation opens at its end, with the newest message within the height of the screen.
  expect(await topOf(130)).toBeLessThan(844)

  await line(31).scrollIntoViewIfNeeded()
  await page.getByRole('button', { name: 'Earlier messages' }).scrollIntoViewIfNeeded()
  const before = await topOf(31)
  await page.getByRole('button', { name: 'Earlier messages' }).click()
  await line(1).waitFor({ state: 'attached' })
  // One click has to load everything up to the first line, after which the button goes away.
  await page.getByRole('button', { name: 'Earlier messages' }).waitFor({ state: 'detached' })
  expect(Math.abs(await topOf(31) - before)).toBeLessThan(70)

  // The on-screen keyboard covers half of the screen.
  await line(60).scrollIntoViewIfNeeded()
  // The distance to the lower edge is what should stay the same. A line at 600 on a screen 844
  // high is 244 from the bottom, so at a height of 500 it belongs at 256.
  const distanceFromBottom = async () => (page.viewportSize()?.height ?? 0) - await topOf(60)
  const distanceBefore = await distanceFromBottom()
  // The scroll event comes with the next frame. The page has to measure its position before the height changes.
  await page.evaluate(() => new Promise(requestAnimationFrame))
  await page.setViewportSize({ width: 390, height: 500 })
  // A precision of -1 allows a difference of less than 5 pixels.
  await expect.poll(distanceFromBottom).toBeCloseTo(distanceBefore, -1)
})

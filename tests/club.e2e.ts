/*
 * A founder and a member take one club through its life in two browsers: founding, joining,
 * voting, starting the next book and leaving. Each stage needs the one before it, and the member
 * has to be a friend before the club can invite them. Much of what one reader does has to show up
 * in the other's open page without a reload.
 */
import { expect } from 'vitest'
import { e2e } from './support/e2e'
import { signUp } from './support/reader'

e2e('creates a club, counts one vote per member, and starts its next book', async ({ page, otherPage }) => {
  const own = await signUp(page, 'founder')
  const other = await signUp(otherPage, 'member')
  const { id: otherId } = await other('GET', '/me')
  await own('POST', '/social/friends', { userId: otherId })
  await other('POST', `/social/friends/${(await own('GET', '/me')).id}/accept`)

  // The name has to appear literally, with its tags and braces.
  const name = '<b>Night</b> owls {{ 1 }}'
  const pick = async (title: string) => {
    await page.getByTestId('picker-search').fill(title)
    // A search may find several editions with the same title, so the first is taken.
    await page.getByTestId('picker-book').filter({ hasText: title }).first().click()
  }
  await page.goto('/buddy/club/new')
  await page.getByTestId('club-name').fill(name)
  await page.getByTestId('club-book').click()
  await pick('Emma')
  await page.getByTestId('club-members').click()
  await page.getByTestId('club-friend').click()
  await page.getByRole('button', { name: 'Done' }).click()
  await page.getByTestId('club-submit').click()
  await page.getByRole('heading', { name, exact: true }).waitFor()

  const { pathname } = new URL(page.url())
  await otherPage.goto(pathname)
  await otherPage.getByTestId('club-join').click()
  // Joining the club and reading its current book along are separate steps.
  await otherPage.getByTestId('club-join-book').click()
  await page.getByText('2 members · private').waitFor()

  await page.getByTestId('club-settings').click()
  for (const title of ['Dracula', 'Persuasion']) {
    await page.getByRole('button', { name: 'Add book' }).click()
    await pick(title)
  }
  // The second press must not start another poll, which the length of polls confirms below.
  await page.getByRole('button', { name: 'Start poll' }).dblclick()
  const options = otherPage.getByTestId('poll-option')
  // Pressing twice counts as one vote, and doesn't take it back.
  await options.first().dblclick()
  await otherPage.getByText('1 vote', { exact: true }).waitFor()
  await options.last().click()
  // The vote moves instead of adding up: with votes on both books, Persuasion would have 50%.
  await page.getByRole('button', { name: 'Vote for Persuasion, 100%' }).waitFor()
  // Turns the address of the page into that of the API: /buddy/club/7 becomes /social/clubs/7.
  const { polls, current } = await own('GET', `/social${pathname.replace('/buddy/club', '/clubs')}?today=2025-01-01`)
  expect(polls).toHaveLength(1)

  await otherPage.goto(`/buddy/read/${current.id}/chat?topic=0`)
  await otherPage.getByTestId('chat-input').waitFor()
  await page.getByTestId('club-settings').click()
  await page.getByRole('button', { name: 'Start the next book' }).click()
  await pick('Persuasion')
  // The chat was open when the next book started, and has to close without a reload.
  await otherPage.getByTestId('chat-over').waitFor()
  expect(await otherPage.getByTestId('chat-input').count()).toBe(0)
  await otherPage.goto(pathname)
  await otherPage.getByText('Will you read Persuasion along?').waitFor()
  await otherPage.getByTestId('club-settings').click()
  await otherPage.getByRole('button', { name: 'Leave club' }).click()
  await otherPage.waitForURL('/buddy')
  await page.getByText('1 member · private').waitFor()
})

/*
 * Reading challenges are started, filled and replaced through the page: the alphabet, bingo cards,
 * cover colours and a yearly goal. Finished books are added through the API, and the tests check
 * which slot the app puts them in and when a choice of the reader takes priority. Replacing a card
 * makes a new challenge, so the tests also watch the address, the list and the pane beside it.
 */
import { expect } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

/**
 * Finished today, so that the books count for challenges of the current year.
 */
const read = { status: 'read', finishedOn: dayKey() }

e2e('fills the matching slot of a challenge with a finished book, and keeps books that the reader has placed', async ({ page }) => {
  const call = await signUp(page, 'collecting')
  // Emma is finished before the challenge exists, so starting it has to look at earlier books too.
  await addBook(call, 'Emma', read)
  await page.goto('/challenges')
  await page.getByText('No challenge is running.').waitFor()
  await page.getByTestId('new-challenge').click()
  await page.getByTestId('start-abc').click()
  await page.getByRole('button', { name: 'Letter E, read' }).waitFor()

  // The reader may choose any slot, even one with another letter.
  await page.getByTestId('abc-Q').click()
  await page.getByRole('button', { name: 'Pick book' }).click()
  // The picker tells where a book is placed already: Emma was put in E automatically.
  await page.getByTestId('picker-book').filter({ hasText: 'in E' }).click()
  await page.getByRole('button', { name: 'Letter Q, read' }).waitFor()
  // A book takes one slot at a time, so moving Emma to Q opens E again.
  await page.getByRole('button', { name: 'Letter E, open' }).waitFor()

  // A new book makes the app fill slots again. Dracula has to go to D, while Emma stays in Q
  // although E is free.
  await addBook(call, 'Dracula', read)
  await page.reload()
  await page.getByRole('button', { name: 'Letter D, read' }).waitFor()
  await page.getByTestId('abc-Q').click()
  await page.getByTestId('abc-selected').getByRole('heading', { name: 'Emma' }).waitFor()

  await page.getByRole('button', { name: 'Change' }).click()
  // Gives up the reader's own choice, so Emma returns to the slot of her letter.
  await page.getByTestId('picker-auto').click()
  await page.getByRole('button', { name: 'Letter E, read' }).waitFor()
  await page.getByRole('button', { name: 'Back' }).click()
  // D and E are filled, and Q is empty again.
  await page.getByRole('link', { name: 'ABC challenge 2 of 26 letters' }).waitFor()
})

e2e('fills a bingo card, and replaces it with the reader\'s own card', async ({ page }) => {
  const call = await signUp(page, 'stamping')
  await addBook(call, 'Emma', read)
  await page.goto('/challenges')
  await page.getByTestId('new-challenge').click()
  await page.getByTestId('start-bingo-classic').click()
  // Picking a book selects the next square, but opening the picker doesn't.
  await page.getByTestId('bingo-selected').getByText('An author\'s debut').waitFor()
  await page.getByTestId('bingo-pick').click()
  await page.getByTestId('picker-book').click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await page.getByTestId('bingo-selected').getByText('A book from the library').waitFor()
  await page.getByRole('button', { name: 'Debut, done' }).waitFor()

  // Kept to show later that the own card is a new challenge with its own address.
  const board = page.url()
  await page.getByTestId('bingo-own').click()
  const squares = page.getByRole('dialog')
  await squares.getByLabel('Square 1', { exact: true }).fill('With a fox in it')
  // Enter in a field must leave the dialog open, as square 25 still has to be filled in.
  await page.keyboard.press('Enter')
  await squares.getByLabel('Square 25', { exact: true }).fill('With an owl in it')
  await squares.getByRole('button', { name: 'Make card' }).click()
  await page.getByRole('button', { name: 'With a fox in it, open' }).waitFor()
  await page.getByRole('button', { name: 'With an owl in it, open' }).waitFor()
  // Squares that the reader left unchanged keep their text and their book.
  await page.getByRole('button', { name: 'Debut, done' }).waitFor()
  expect(page.url()).not.toBe(board)

  await page.getByTestId('bingo-other').click()
  await page.getByTestId('bingo-template-season').click()
  await page.getByRole('button', { name: 'With a fox in it, open' }).waitFor({ state: 'detached' })
  await page.getByTestId('bingo-own').click()
  // The texts aren't typed again: the app has to remember the own card while another one is in
  // use, including the finished square.
  await squares.getByRole('button', { name: 'Make card' }).click()
  await page.getByRole('button', { name: 'With a fox in it, open' }).waitFor()
  await page.getByRole('button', { name: 'Debut, done' }).waitFor()

  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('link', { name: /Own bingo/ }).waitFor()
  // Four cards have been made in turn, but the list shows just the current one.
  expect(await page.getByTestId('challenge-row').count()).toBe(1)
})

e2e('moves a book to the colour that the reader chooses for its cover', async ({ page }) => {
  const call = await signUp(page, 'painting')
  await addBook(call, 'Emma', read)
  await page.goto('/challenges')
  await page.getByTestId('new-challenge').click()
  await page.getByTestId('start-color').click()
  // Matches the filled slot whatever its colour, since the first colour comes from the cover.
  await page.getByRole('button', { name: /, read$/ }).click()
  await page.getByTestId('color-suggestion').getByText('Ruvo saw').waitFor()
  await page.getByTestId('swatch-white').click()
  await page.getByTestId('color-save').click()
  await page.getByRole('button', { name: 'White, read' }).waitFor()
})

e2e('keeps a completed challenge open beside the list on a wide screen, but not a replaced card', async ({ page }) => {
  const call = await signUp(page, 'wide')
  const today = dayKey()
  const year = Number(today.slice(0, 4))
  await addBook(call, 'Emma', read)
  await call('POST', '/challenges', { kind: 'abc', year, today, config: {} })
  const card = await call('POST', '/challenges', { kind: 'bingo', year, today, config: { template: 'classic' } })
  // With one book read, the goal of 2 is half done. The second book completes it below.
  await call('PUT', '/goals/plan', { year, dailyMinutes: 20, pagesPerWeek: null, booksPerYear: 2, today })
  const pane = page.getByTestId('challenge-pane')
  // Exact, because '1' would also match a number like 10.
  const waitForGoal = (done: string) => pane.getByTestId('count-read').getByText(done, { exact: true }).waitFor()
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.goto('/challenges')
  const row = (name: string) => page.getByTestId('challenge-row').filter({ hasText: name })
  // The goal is open in the pane before a row has been clicked.
  await waitForGoal('1')
  await row('ABC challenge').click()
  await pane.getByRole('button', { name: 'Letter E, read' }).waitFor()
  await row(`2 books in ${year}`).click()
  await waitForGoal('1')

  await addBook(call, 'Dracula', read)
  // Going offline and back makes the page fetch its data again without a reload, which would lose
  // the open challenge.
  for (const isOffline of [true, false]) await page.context().setOffline(isOffline)
  await row(`2 books in ${year}`).waitFor({ state: 'detached' })
  // The completed goal has left the list, but the pane keeps it open and shows the new count.
  await waitForGoal('2')

  // Another device replaces the card while the list still shows it.
  await call('PATCH', `/challenges/${card.id}`, { status: 'archived', today })
  await row('Bingo').click()
  await row('Bingo').waitFor({ state: 'detached' })
  // Unlike the completed goal, a replaced card has to leave the pane together with its row.
  await pane.getByTestId('bingo-grid').waitFor({ state: 'detached' })
})

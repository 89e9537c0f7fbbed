/*
 * Takes one reader from a day's stamp to the top 5 of the year, in a single test. API calls add
 * books and reading time, and the pages then change the goal, the book on the stamp and the order
 * of the top 5. Reloads and API requests show that changes were saved and not only drawn.
 */
import { expect } from 'vitest'
import { dayKey, monthKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

e2e('changes the book on the stamp of a day, shares the stamp card, and saves the top 5 of the year', async ({ page }) => {
  const call = await signUp(page, 'stamped')
  const today = dayKey()
  const emma = await addBook(call, 'Emma', { status: 'reading' })
  await addBook(call, 'Persuasion', { status: 'reading', startedOn: today })
  await call('POST', `/library/${emma.id}/progress`, { page: 20, minutes: 12, localDate: today })

  // Twelve minutes earn no stamp until the daily goal is lowered.
  await page.goto('/stamps')
  // The day is cut from the key without its leading zero: '2026-01-05' gives 5. Without exact, '5,
  // no stamp' would also match the button of day 15.
  await page.getByRole('button', { name: `${Number(today.slice(8))}, no stamp`, exact: true }).waitFor()
  await page.getByRole('button', { name: 'Change daily goal' }).click()
  await page.getByRole('button', { name: 'Less' }).click()
  await page.getByRole('button', { name: 'Less' }).click()
  await page.getByTestId('goal-save').click()
  await page.getByRole('button', { name: `${Number(today.slice(8))}, stamp`, exact: true }).click()

  const sheet = page.getByRole('dialog', { name: 'Edit stamp' })
  await sheet.getByText('12 minutes read · goal reached').waitFor()
  await sheet.getByRole('radio', { name: /Persuasion/ }).check()
  await sheet.getByTestId('day-save').click()
  await page.getByText('The stamp has changed.').waitFor()
  await expect.poll(() => new URL(page.url()).search).toBe(`?month=${monthKey()}`)
  // The arrays must agree in length and order, so the chosen Persuasion has to come before Emma,
  // the book with the minutes.
  expect(await call('GET', `/stamps/${today}`)).toMatchObject({ candidates: [{ title: 'Persuasion' }, { title: 'Emma' }] })

  await page.getByRole('link', { name: 'Share stamp card' }).click()
  const stampCard = page.waitForEvent('download')
  await page.getByTestId('share-save').click()
  expect((await stampCard).suggestedFilename()).toBe(`ruvo-stempelkaart-${monthKey()}-story.png`)
  await page.getByText('Image saved.').waitFor()

  // The top 5 is filled in this order, so Jane Eyre starts in place 2 and has a place to climb.
  for (const title of ['Dracula', 'Jane Eyre']) await addBook(call, title, { status: 'read', finishedOn: today })
  await page.goto('/top5')
  for (const title of ['Dracula', 'Jane Eyre']) {
    await page.getByTestId('top5-add').last().click() // The first one may still be fading out.
    await page.getByTestId('top5-candidate').filter({ hasText: title }).click()
  }
  const places = page.getByTestId('top5-item')
  const handle = page.getByRole('button', { name: 'Move Jane Eyre' })
  await handle.hover() // Waits until the row stops moving.
  const [from, to] = [await handle.boundingBox(), await places.first().boundingBox()]
  if (!from || !to) throw new Error('The rows are not on the page.')
  await page.mouse.move(from.x + 10, from.y + 10)
  await page.mouse.down()
  // The steps send moves in between, as a hand would, instead of one jump to the top edge of the
  // first row.
  await page.mouse.move(from.x + 10, to.y, { steps: 5 })
  await page.mouse.up()
  // The text only has to be in the document, whether or not it can be seen.
  await page.getByText('Jane Eyre is now in place 1').waitFor({ state: 'attached' })
  await page.reload()
  await places.first().getByText('Jane Eyre').first().waitFor()

  // The order also changes with the keyboard, and books are removed in a sheet.
  await handle.press('ArrowDown')
  await places.first().getByText('Dracula').first().waitFor()
  // A click without movement opens the sheet instead of dragging. Removing Jane Eyre leaves one of
  // the two rows.
  await handle.click()
  await page.getByTestId('top5-remove').click()
  await expect.poll(() => places.count()).toBe(1)

  await page.getByTestId('top5-share').click()
  await page.getByTestId('share-preview').getByRole('img').waitFor()
  await page.getByTestId('top5-theme').click()
  await page.getByTestId('theme-cozy').click()
  await page.getByText('Your share images now use the theme Cozy fantasy.').waitFor()
})

/*
 * Two browser tests of the wheel, each with a reader of its own and one TBR book. The first
 * replaces the shelf response, so that it controls how many books there are and their colours,
 * then compares the announced position with the pixel under the pin. The second uses the real
 * server from the drawn card to the book's changed status.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { dayKey } from '@/utils/dates/days'
import { e2e } from './support/e2e'
import { signUp } from './support/reader'

const today = dayKey()

/** Signs up a reader with one book on the TBR. */
async function openWheel(page: Page, username: string) {
  const call = await signUp(page, username)
  await call('POST', '/books/manual', {
    title: 'Émile', author: 'Mara Linden', isbn: '9780000000026', pages: 320, format: 'paper',
    status: 'tbr', localDate: today,
  })
  return { call, book: (await call('GET', '/shelf/books?tab=tbr')).items[0] }
}

/** Number of the slice under the pin, starting at 1, and its colour. */
const sliceUnderPin = (page: Page, count: number) => page.getByRole('img', { name: /^Wheel with/ })
  .evaluate((canvas: HTMLCanvasElement, slices) => {
    // The computed transform holds the rotation at which the wheel has stopped. It turns only the
    // displayed canvas, not its bitmap, so the point under the pin has to be turned back before
    // its pixel is read.
    const { a, b } = new DOMMatrix(getComputedStyle(canvas).transform)
    // Share of a full circle, clockwise from the top of the unturned wheel. After a quarter turn
    // clockwise, atan2 gives 0.25 of a circle, so the pin is at 0.75. With 60 slices, that is
    // slice 46.
    const turn = (1 - Math.atan2(b, a) / (2 * Math.PI)) % 1
    const [x, y] = [Math.sin(turn * 2 * Math.PI), -Math.cos(turn * 2 * Math.PI)]
      .map(part => canvas.width / 2 * (1 + 0.85 * part))
    const colour = canvas.getContext('2d')?.getImageData(x ?? 0, y ?? 0, 1, 1).data.slice(0, 3)
    return { slice: Math.floor(turn * slices) + 1, colour: [...colour ?? []] }
  }, count)

e2e('stops the wheel at the announced book, for any number of books', async ({ page }) => {
  const { book } = await openWheel(page, 'spinner')
  let count = 0
  // Steps of 4 give each of 60 slices its own red, up to 240. From slice 64 on, the values repeat.
  const redOf = (slice: number) => slice * 4 % 256
  const books = () => Array.from({ length: count }, (_, index) => ({
    ...book, id: `${index}`, coverColor: `#${redOf(index + 1).toString(16).padStart(2, '0')}2040`,
  }))
  await page.route('**/api/shelf/books?tab=tbr', route => route.fulfill({ json: { items: books(), counts: {} } }))

  // The loop assigns the outer `count`, which the route handler reads at each request. So every
  // visit to the page gets the new number of books.
  for (count of [1, 60, 500]) {
    await page.goto('/shelf/wheel')
    await page.getByTestId('wheel-spin').click()
    const facts = await page.getByTestId('wheel-result').getByText('on your TBR').textContent()
    await page.getByRole('button', { name: 'Back' }).click()
    const announcedSlice = Number(facts?.match(/(\d+) of/)?.[1])
    const { slice, colour } = await sliceUnderPin(page, count)
    expect(slice, `${count} books`).toBe(announcedSlice)
    // The slices of 500 books are so thin that their colours blend.
    if (count <= 60) expect(colour).toEqual([redOf(announcedSlice), 0x20, 0x40])
  }
})

e2e('draws a tarot card, and starts the book that the reader picks for it', async ({ page }) => {
  const { call, book } = await openWheel(page, 'fortune')
  await page.goto('/shelf/wheel')
  await page.getByTestId('wheel-mode-tarot').click()
  await page.getByTestId('wheel-deck-mood').click()
  await page.getByTestId('wheel-spin').click()
  await page.getByTestId('tarot-drawn').waitFor()
  // Closes the first card without picking a book. The rest of the test uses a second draw.
  await page.keyboard.press('Escape')
  await page.getByText('49 cards in this deck').waitFor()

  await page.getByTestId('wheel-spin').click()
  const card = await page.getByTestId('tarot-card').getAttribute('aria-label')
  await page.getByTestId('wheel-self').click()
  await page.getByRole('button', { name: 'Émile, Mara Linden' }).click()
  const prompt = await page.getByText('Prompt: ').textContent()
  expect(card).toContain(prompt?.trim().replace('Prompt: ', ''))

  await page.getByTestId('wheel-start').click()
  await page.waitForURL(`/reading/${book.id}/progress`)
  await page.getByText('Émile is now under Reading').waitFor()
  expect(await call('GET', `/library/${book.id}`)).toMatchObject({ status: 'reading', startedOn: today })
})

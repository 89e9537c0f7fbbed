/*
 * Fills the bookcase of one demo reader. A single query loads the reader's books, best rated
 * first, and the custom shelves, home, the top 5 lists and the arrangement by colour all work from
 * that list. The reader's books must therefore be stored before `arrangeBooks` runs, and the order
 * of the list decides which books count as the best of a year.
 */
import { sql } from 'drizzle-orm'
import { hexToHsl } from '@contract/colours'
import { addDays } from '@contract/days'
import type { Day } from '@contract/records'
import { rows, type Db } from '../../server/db'
import { customShelves, homeBooks, shelfBooks, shelfPlaces, top5Books, top5Years } from '../../server/db/schema'
import { noonOf } from './library'
import type { DemoReader } from './reader'

/** Adds custom shelves, chooses the books for home and for top 5 lists, and arranges the bookcase. */
export async function arrangeBooks(tx: Db, userId: string, { shelves = {}, tracks }: DemoReader, today: Day) {
  // Unrated books come last. The id breaks the remaining ties, so the same rows are always in the
  // same order.
  const booksByRating = await rows<ShelvedBook>(tx, sql`
    select user_books.id, works.title, status, rating, cover_tint as tint, extract(year from finished_on)::int as year
    from user_books join works on works.id = work_id where user_id = ${userId} and newest
    order by rating desc nulls last, finished_on desc nulls last, user_books.id`)
  const findBookId = (title: string) => booksByRating.find(book => book.title === title)?.id ?? ''

  for (const [index, [name, titles]] of Object.entries(shelves).entries()) {
    // The first shelf was made 300 days ago, the second 260 days ago, and so on in steps of 40.
    const createdAt = noonOf(addDays(today, -300 + 40 * index))
    await addCustomShelf(tx, { userId, name, createdAt }, titles.map(findBookId))
  }
  // Tracks without a current book are skipped, and at most two books get a place on home.
  const homeBookIds = tracks.flatMap(({ current }) => current ? [findBookId(current.title)] : []).slice(0, 2)
  await tx.insert(homeBooks).values(homeBookIds.map((userBookId, place) => ({ userId, place, userBookId })))
  await saveTop5Lists(tx, userId, booksByRating, Number(today.slice(0, 4)))
  await arrangeByColour(tx, userId, booksByRating.filter(({ status }) => status === 'read'))
}

interface ShelvedBook {
  id: string
  title: string
  status: string
  rating: number | null
  tint: string | null
  year: number | null
}

async function addCustomShelf(tx: Db, newShelf: typeof customShelves.$inferInsert, bookIds: string[]) {
  const [shelf] = await tx.insert(customShelves).values(newShelf).returning()
  await tx.insert(shelfBooks).values(bookIds.map((userBookId, place) => ({ shelfId: shelf?.id ?? '', place, userBookId })))
}

/** Saves the five best books of each past year. */
async function saveTop5Lists(tx: Db, userId: string, booksByRating: ShelvedBook[], thisYear: number) {
  // Books without a finishing date have no year, and the current year isn't over, so neither leads
  // to a list.
  const pastYears = new Set(booksByRating.flatMap(({ year }) => year && year < thisYear ? [year] : []))
  for (const year of pastYears) {
    // Filtering keeps the order by rating, so the first five are the best of that year.
    const bestBooks = booksByRating.filter(book => book.year === year).slice(0, 5)
    await tx.insert(top5Years).values({ userId, year, savedAt: noonOf(`${year + 1}-01-01`) })
    await tx.insert(top5Books).values(bestBooks.map(({ id }, place) => ({ userId, year, place, userBookId: id })))
  }
}

/** Arranges the bookcase by colour, and leaves a slot empty before each new colour. */
async function arrangeByColour(tx: Db, userId: string, books: ShelvedBook[]) {
  const byHue = books.map(({ id, tint }) => ({ id, hue: sortingHue(tint) })).sort((a, b) => a.hue - b.hue)
  // A group spans 60 degrees: 0 to 5 are colours, and 6 to 9 are greys from dark to light.
  const colourGroup = ({ hue }: { hue: number }) => Math.floor(hue / 60)
  let nextSlot = 0
  await tx.insert(shelfPlaces).values(byHue.map((book, index) => {
    const previousBook = byHue[index - 1]
    const startsNewColour = previousBook && colourGroup(previousBook) !== colourGroup(book)
    // Hues of 10, 50 and 70 get the slots 0, 1 and 3, so slot 2 stays empty.
    if (startsNewColour) nextSlot++
    return { userId, tab: 'read', userBookId: book.id, place: nextSlot++ }
  }))
}

/** Returns the degrees on the colour wheel. Greys come after all other colours, from 360 for black to 560 for white. */
function sortingHue(tint: string | null): number {
  // A book without a tint counts as black and gets 360.
  const { h: hue, s: saturation, l: lightness } = hexToHsl(tint ?? '#000000')
  const isGrey = saturation < 0.1 || lightness < 0.1
  return isGrey ? 360 + 200 * lightness : hue
}

import { sql } from 'drizzle-orm'
import { hexToHsl } from '@contract/colours'
import { addDays } from '@contract/days'
import type { Day } from '@contract/records'
import { rows, type Db } from '../../server/db'
import { customShelves, homeBooks, shelfBooks, shelfPlaces, top5Books, top5Years } from '../../server/db/schema'
import { noonOf } from './library'
import type { DemoReader } from './reader'

/** Own shelves, the books on the home screen, the best of past years, and a bookcase arranged by hand. */
export async function arrangeBooks(tx: Db, userId: string, { shelves = {}, tracks }: DemoReader, today: Day) {
  const own = await rows<OwnBook>(tx, sql`
    select user_books.id, works.title, status, rating, cover_tint as tint, extract(year from finished_on)::int as year
    from user_books join works on works.id = work_id where user_id = ${userId} and newest
    order by rating desc nulls last, finished_on desc nulls last, user_books.id`)
  const idOf = (title: string) => own.find(book => book.title === title)?.id ?? ''

  for (const [index, [name, titles]] of Object.entries(shelves).entries()) {
    const createdAt = noonOf(addDays(today, -300 + 40 * index))
    const [shelf] = await tx.insert(customShelves).values({ userId, name, createdAt }).returning()
    const shelfId = shelf?.id ?? ''
    await tx.insert(shelfBooks).values(titles.map((title, place) => ({ shelfId, userBookId: idOf(title), place })))
  }

  const reading = tracks.flatMap(({ now }) => now ? [idOf(now.title)] : []).slice(0, 2)
  await tx.insert(homeBooks).values(reading.map((userBookId, place) => ({ userId, place, userBookId })))

  const thisYear = Number(today.slice(0, 4))
  for (const year of new Set(own.flatMap(book => book.year && book.year < thisYear ? [book.year] : []))) {
    const best = own.filter(book => book.year === year).slice(0, 5)
    await tx.insert(top5Years).values({ userId, year, savedAt: noonOf(`${year + 1}-01-01`) })
    await tx.insert(top5Books).values(best.map(({ id }, place) => ({ userId, year, place, userBookId: id })))
  }

  // By colour, as one does on a rainy Sunday, with a gap wherever the next colour begins.
  const byColour = own.filter(({ status }) => status === 'read')
    .map(book => ({ ...book, hue: hueOf(book.tint) })).sort((a, b) => a.hue - b.hue)
  let place = 0
  await tx.insert(shelfPlaces).values(byColour.map(({ id, hue }, index) => {
    const before = byColour[index - 1]
    if (before && Math.floor(before.hue / 60) !== Math.floor(hue / 60)) place++
    return { userId, tab: 'read', userBookId: id, place: place++ }
  }))
}

interface OwnBook {
  id: string
  title: string
  status: string
  rating: number | null
  tint: string | null
  year: number | null
}

/** Degrees on the colour wheel; greys come last. */
function hueOf(tint: string | null): number {
  const { h, s, l } = hexToHsl(tint ?? '#000000')
  return s < 0.1 || l < 0.1 ? 360 + 200 * l : h
}

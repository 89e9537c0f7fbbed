/*
 * Moves a book within a tab and saves the resulting layout. `moveBookToSlot` loads the tab's
 * books, rebuilds the slots that the reader saw, swaps the book into its new slot and replaces all
 * stored places of the tab. It also switches the shelf to manual sorting.
 */
import { and, eq, sql } from 'drizzle-orm'
import type { Id, ShelfLayout } from '@contract/records'
import type { Placing } from '@contract/requests/bookcase'
import { manualSlotOrder, swapIntoSlot, type PlacedBook } from '@contract/shelfLayout'
import { sqlArray, rows, type Db } from '../db'
import { shelfPlaces, userBooks } from '../db/schema'
import { writeSettings } from '../db/write'
import { requireFound } from '../http/errors'
import { libraryTransaction } from '../library/readings'
import { instant } from '../records/jsonObject'
import { tabCondition, shelfPlacesJoin } from './tabs'

/** Moves a book to a slot of its tab, and stores the whole layout as the reader saw it. */
export function moveBookToSlot(
  db: Db, reader: Id, { tab, userBookId, slot, layout }: Placing,
): Promise<{ layout: ShelfLayout }> {
  return libraryTransaction(db, reader, async tx => {
    const books = await loadBooksWithSlots(tx, reader, tab)
    const bookById = new Map(books.map(book => [book.id, book]))
    const movedBook = requireFound(bookById.get(userBookId))

    // Ids that aren't in the tab become empty slots. Books of the tab that a given layout leaves
    // out lose their stored place, except the moved one.
    const shownSlots = layout ? layout.map(id => bookById.get(id ?? '') ?? null) : manualSlotOrder(books)
    const slots = appendIfMissing(movedBook, shownSlots)
    const newLayout = swapIntoSlot(slots, userBookId, slot).map(book => book?.id ?? null)
    await storeLayout(tx, reader, tab, newLayout)
    await writeSettings(tx, reader, { shelfSort: 'manual' })
    return { layout: newLayout }
  })
}

async function loadBooksWithSlots(tx: Db, reader: Id, tab: string): Promise<PlacedBook[]> {
  return rows<PlacedBook>(tx, sql`
    select user_books.id, shelf_places.place as position, ${instant(userBooks.createdAt)} as "createdAt"
    from user_books ${shelfPlacesJoin(tab)} where ${await tabCondition(tx, reader, tab)}`)
}

function appendIfMissing(book: PlacedBook, slots: (PlacedBook | null)[]): (PlacedBook | null)[] {
  // Compares objects, not ids, so the slots have to hold the very objects that were loaded.
  if (slots.includes(book)) return slots
  // With A, nothing, B, nothing, the book lands in slot 3. If all slots are empty the index is -1,
  // and it lands in slot 0.
  const lastOccupiedSlot = slots.findLastIndex(occupant => occupant !== null)
  return [...slots.slice(0, lastOccupiedSlot + 1), book]
}

async function storeLayout(tx: Db, reader: Id, tab: string, layout: ShelfLayout) {
  // Empty slots get no row; the gaps survive in the slot numbers.
  const books = layout.flatMap((id, slot) => id ? [{ id, slot }] : [])
  const [ids, slots] = [books.map(({ id }) => id), books.map(({ slot }) => slot)]
  // Deleting first also removes places of books that are no longer in the layout.
  await tx.delete(shelfPlaces).where(and(eq(shelfPlaces.userId, reader), eq(shelfPlaces.tab, tab)))
  await tx.execute(sql`
    insert into shelf_places (user_id, tab, user_book_id, place)
    select ${reader}, ${tab}, id, slot
    from unnest(${sqlArray(ids, 'uuid')}, ${sqlArray(slots, 'int')}) as books (id, slot)`)
}

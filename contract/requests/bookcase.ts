/*
 * Checks requests about shelves: their appearance, the place of a book, custom shelves with their
 * books, and who may see them. A `tab` is limited only in length, because it may be a built-in
 * name or an id, so passing this check doesn't mean that the shelf exists.
 */
import { z } from 'zod'
import { caseOrders, shelfDisplays, shelfSorts, skins, tabs, visibilities } from '../keys'
import { distinct, id, line, ownId } from './shared'

export const shelfChange = z.object({
  sort: z.enum(shelfSorts),
  caseOrder: z.enum(caseOrders),
  display: z.enum(shelfDisplays),
  showStats: z.boolean(),
  showDecor: z.boolean(),
  skin: z.enum(skins),
}).partial()

/** A built-in shelf, or the id of a custom shelf. */
const tab = z.string().max(100)

export const tabQuery = z.object({ tab })

const maxSlots = 10_000

/**
 * Slots count from 0, so the highest one, 9999, is the last index of a layout of full length.
 */
export const placing = z.object({
  tab,
  userBookId: id,
  slot: z.int().min(0).max(maxSlots - 1),
  layout: z.array(id.nullable()).max(maxSlots)
    .refine(layout => {
      // Empty places are null and may repeat, so they are removed before the search for
      // duplicates: `[A, null, B, null]` passes, `[A, null, A]` doesn't.
      const books = layout.filter(place => place !== null)
      return new Set(books).size === books.length
    }).nullish(),
})
export type Placing = z.infer<typeof placing>

export const newShelf = z.object({ id: ownId, name: line(60), userBookIds: distinct(id) })
export type NewShelf = z.infer<typeof newShelf>

export const shelfContent = z.object({ userBookIds: distinct(id) })

/**
 * A custom shelf can't be identified without its `id`, so it is required there and optional for
 * the built-in ones.
 */
export const levelChange = z.object({
  shelf: z.enum([...tabs, 'custom']),
  id: id.nullish(),
  level: z.enum(visibilities).nullable(),
}).refine(({ shelf, id }) => shelf !== 'custom' || id, { path: ['id'] })
export type LevelChange = z.infer<typeof levelChange>

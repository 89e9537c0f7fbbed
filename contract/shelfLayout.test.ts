/*
 * Checks how books are arranged in slots and swapped, with layouts written as text to keep the
 * cases readable.
 */
import { expect, test } from 'vitest'
import { manualSlotOrder, swapIntoSlot } from './shelfLayout'

const book = (id: string, position: number | null, created: string) => ({ id, position, createdAt: `2025-${created}T12:00:00.000Z` })
const written = (layout: ({ id: string } | null)[]) => layout.map(item => item?.id ?? '–').join(' ')

// In the first row, a and c both have slot 2. The earlier item keeps it, so c joins the books
// without a slot, which follow from oldest to newest.
test.each([
  [[book('a', 2, '01-01'), book('c', 2, '02-01'), book('b', null, '03-01'), book('d', null, '01-15')], '– – a d c b'],
  [[book('b', null, '03-01'), book('c', -1, '02-01'), book('a', null, '01-01')], 'b c a'],
  [[], ''],
])('puts books without a slot after the arranged ones', (items, result) => expect(written(manualSlotOrder(items))).toBe(result))

// Empty slots at the end are dropped, so `a – b` becomes `a b`.
test.each([
  ['a b – c', 'a', 1, 'b a – c'],
  ['a b – c', 'a', 2, '– b a c'],
  ['a b – c', 'c', 0, 'c b – a'],
  ['a b – c', 'c', 6, 'a b – – – – c'],
  ['a b c', 'c', 2, 'a b c'],
  ['a – b', 'b', 1, 'a b'],
  ['a – b', 'x', 1, 'a – b'],
  ['a – b', 'a', -1, 'a – b'],
])('in %s, moves book %s to slot %i: %s', (before, id, target, after) => {
  const layout = before.split(' ').map(name => name === '–' ? null : { id: name })
  expect(written(swapIntoSlot(layout, id, target))).toBe(after)
})

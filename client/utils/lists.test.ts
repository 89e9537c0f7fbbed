/*
 * Targets beyond either end are clamped, but a source outside the list moves nothing.
 */
import { expect, test } from 'vitest'
import { moveListItem } from './lists'

test.for([[0, 99, 'bcda'], [3, -5, 'dabc'], [1, 2, 'acbd'], [-1, 2, 'abcd'], [4, 0, 'abcd']] as const)(
  'moves item %i of "abcd" to index %i: "%s"', ([from, to, order]) => expect(moveListItem([...'abcd'], from, to).join('')).toBe(order),
)

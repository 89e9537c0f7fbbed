/*
 * Covers untouched, edited and emptied fields when a form meets newer data.
 */
import { expect, test } from 'vitest'
import { mergeEdits } from './mergeEdits'

test('keeps edited fields, and updates all others from the reloaded record', () => {
  const previous = { name: 'Mara', bio: '', genres: ['classics'] }
  const reloaded = { name: 'Marah', bio: 'Reads.', genres: ['classics', 'horror'] }
  // The copied `genres` array is a different object with equal content, so it doesn't count as
  // edited.
  expect(mergeEdits({ ...previous, genres: ['classics'] }, previous, reloaded)).toEqual(reloaded)
  expect(mergeEdits({ name: 'Mara', bio: 'I re', genres: [] }, previous, reloaded)).toEqual({ name: 'Marah', bio: 'I re', genres: [] })
})

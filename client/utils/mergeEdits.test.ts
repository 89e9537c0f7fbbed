import { expect, test } from 'vitest'
import { mergeEdits } from './mergeEdits'

test('keeps edited fields, and updates all others from the reloaded record', () => {
  const before = { name: 'Mara', bio: '', genres: ['classics'] }
  const told = { name: 'Marah', bio: 'Reads.', genres: ['classics', 'horror'] }
  expect(mergeEdits({ ...before, genres: ['classics'] }, before, told)).toEqual(told)
  expect(mergeEdits({ name: 'Mara', bio: 'I re', genres: [] }, before, told)).toEqual({ name: 'Marah', bio: 'I re', genres: [] })
})

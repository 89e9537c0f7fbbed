import { afterEach, expect, test, vi } from 'vitest'
import type { PublicItem } from '@contract/records'
import { publicItemUserBook, shelfKey } from './sharedBookcase'
import { shelfDateKey } from './shelfPeriods'

const item: PublicItem = {
  tab: 'read', finishedMonth: '2024-05', addedMonth: '2024-03', coverColor: null, rating: 4, shelves: [],
  bookId: '1', title: 'Emma', author: 'Jane Austen', hasCover: true, coverVersion: '3', coverTint: null,
}

afterEach(() => { vi.unstubAllEnvs() })

test('a book of a shared bookcase stands among those of its months, wherever the reader is', () => {
  for (const zone of ['America/Los_Angeles', 'Pacific/Auckland']) {
    vi.stubEnv('TZ', zone)
    const book = publicItemUserBook(item, 0)
    expect([shelfDateKey(book, 'read'), shelfDateKey(book, 'tbr')], zone).toEqual(['2024-05-01', '2024-03-01'])
  }
})

test('the cover is found by the place in the list, as long as the link is alive', () => {
  const coverUrl = (fields: Partial<PublicItem>, token?: string) =>
    publicItemUserBook({ ...item, ...fields }, 12, token).book.coverUrl
  expect(coverUrl({}, 'TOKEN')).toBe('/api/public/k/TOKEN/cover/12?v=3')
  expect(coverUrl({ coverVersion: null }, 'TOKEN')).toBe('/api/public/k/TOKEN/cover/12')
  expect([coverUrl({}), coverUrl({ hasCover: false }, 'TOKEN')]).toEqual([null, null])
})

test('own shelves go by id, or by reference for guests', () => {
  expect([
    shelfKey({ key: 'tbr' }), shelfKey({ key: 'custom', id: '1', ref: 'a' }), shelfKey({ key: 'custom', id: null, ref: 'a' }),
  ]).toEqual(['tbr', '1', 'a'])
})

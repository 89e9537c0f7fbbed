/*
 * Checks how an item of a shared bookcase becomes a book for the shelves: its dates, its cover URL
 * and the key of its shelf. The tests change single fields of one complete item.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { PublicItem } from '@contract/records'
import { publicItemUserBook, shelfKey } from './sharedBookcase'
import { shelfDateKey } from './shelfPeriods'

const item: PublicItem = {
  tab: 'read', finishedMonth: '2024-05', addedMonth: '2024-03', coverColor: null, rating: 4, shelves: [],
  bookId: '1', title: 'Emma', author: 'Jane Austen', hasCover: true, coverVersion: '3', coverTint: null,
}

// Without this, the time zone set below would stay in force for later tests.
afterEach(() => { vi.unstubAllEnvs() })

test('sorts books of a shared bookcase into their month in every time zone', () => {
  // These zones lie on either side of UTC. Midnight in UTC on 1 March is still February in Los
  // Angeles, so a month stored that way would move the book to the wrong shelf period.
  for (const zone of ['America/Los_Angeles', 'Pacific/Auckland']) {
    vi.stubEnv('TZ', zone)
    const book = publicItemUserBook(item, 0)
    expect([shelfDateKey(book, 'read'), shelfDateKey(book, 'tbr')], zone).toEqual(['2024-05-01', '2024-03-01'])
  }
})

test('builds the cover URL of a shared book from its index, if there is a link', () => {
  const coverUrl = (fields: Partial<PublicItem>, token?: string) =>
    publicItemUserBook({ ...item, ...fields }, 12, token).book.coverUrl
  expect(coverUrl({}, 'TOKEN')).toBe('/api/public/k/TOKEN/cover/12?v=3')
  expect(coverUrl({ coverVersion: null }, 'TOKEN')).toBe('/api/public/k/TOKEN/cover/12')
  expect([coverUrl({}), coverUrl({ hasCover: false }, 'TOKEN')]).toEqual([null, null])
})

test('identifies custom shelves by id, or by reference for guests', () => {
  expect([
    shelfKey({ key: 'tbr' }), shelfKey({ key: 'custom', id: '1', ref: 'a' }), shelfKey({ key: 'custom', id: null, ref: 'a' }),
  ]).toEqual(['tbr', '1', 'a'])
})

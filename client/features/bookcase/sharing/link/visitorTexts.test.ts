/*
 * Checks the sentences that tell an owner which shelves a share link shows and which it hides.
 * Each case builds a link from only the parts that matter and compares the whole translated
 * sentence.
 */
import { beforeAll, expect, test } from 'vitest'
import type { ShelfShareLink } from '@contract/records'
import { loadFallbackTexts, translator } from '@/i18n'
import { hiddenShelvesText, visibleShelvesText } from './visitorTexts'

beforeAll(loadFallbackTexts)

const shelf = (key: 'read' | 'reading' | 'tbr' | 'custom', name: string | null = null) => ({ key, name, count: 1 })
/**
 * The cast lets a case leave out the other fields of a link. `parts` comes last, so it overrides
 * the empty defaults.
 */
const link = (parts: Partial<ShelfShareLink>) =>
  ({ shown: [], hidden: [], privateBooks: 0, ...parts }) as unknown as ShelfShareLink

test.each([
  [{}, 'Nothing stays hidden: every shelf is public'],
  [{ hidden: [shelf('tbr')] }, 'TBR stays hidden and counts nowhere'],
  [{ privateBooks: 1 }, '1 private book stays hidden and counts nowhere'],
  [{ privateBooks: 3 }, '3 private books stay hidden and count nowhere'],
  [{ hidden: [shelf('tbr')], privateBooks: 1 }, 'TBR and 1 private book stay hidden and count nowhere'],
])('the page of the link %o tells its owner: "%s"', (parts, text) => {
  expect(hiddenShelvesText(link(parts), translator.t, 'en')).toBe(text)
})

test('public shelves are listed under the names that their owner gave them', () => {
  expect(visibleShelvesText(link({ shown: [shelf('read'), shelf('reading'), shelf('custom', 'Lent out')] }), translator.t, 'en'))
    .toBe('Only public shelves: Read, Reading and Lent out')
  // A link without public shelves gives null, not a sentence with an empty list.
  expect(visibleShelvesText(link({}), translator.t, 'en')).toBeNull()
})

/*
 * Checks which field of the form for a new book a search text fills, and which view each search
 * state leads to.
 */
import { expect, test } from 'vitest'
import { manualEntryPath } from './manualEntry'
import { searchViewOf } from './searchView'

test.for([
  ['978-90 234-0001-1', 'isbn=9789023400011'],
  ['0-8044-2957-x', 'isbn=080442957X'],
  [' War & peace ', 'title=War%20%26%20peace'],
])('the search %j opens the form for a new book with %s', ([query = '', known]) => {
  expect(manualEntryPath(query)).toBe(`/search/manual?${known}`)
})

/**
 * A finished search with a result. Each row below overrides just the fields that matter for its
 * view.
 */
const state = { query: 'emma', searched: 'emma', loading: false, error: null, results: ['Emma'] }

// The rows also fix the precedence: blank text wins over loading, and loading without results wins
// over an error.
test.for([
  ['start', { query: '  ', loading: true }],
  ['loading', { loading: true, results: [], error: 'offline' }],
  ['error', { error: 'offline' }],
  ['results', { loading: true }],
  ['empty', { results: [] }],
  ['loading', { results: [], searched: '' }],
] as const)('the search page shows the view "%s" if the search has %j', ([view, change]) => {
  expect(searchViewOf({ ...state, ...change })).toBe(view)
})

export type SearchView = 'start' | 'loading' | 'error' | 'results' | 'empty'

interface SearchState {
  query: string
  searched: string
  loading: boolean
  error: string | null
  results: readonly unknown[]
}

/** What the search page shows. Results stay in view until others take their place. */
export function searchViewOf({ query, searched, loading, error, results }: SearchState): SearchView {
  if (!query.trim()) return 'start'
  if (loading && !results.length) return 'loading'
  if (error) return 'error'
  if (loading || results.length) return 'results'
  return searched ? 'empty' : 'loading'
}

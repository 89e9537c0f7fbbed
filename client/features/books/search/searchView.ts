export type SearchView = 'start' | 'loading' | 'error' | 'results' | 'empty'

interface SearchState {
  query: string
  searched: string
  loading: boolean
  error: string | null
  results: readonly unknown[]
}

/** Decides what the search page shows. Results stay visible until new ones replace them. */
export function searchViewOf({ query, searched, loading, error, results }: SearchState): SearchView {
  if (!query.trim()) return 'start'
  if (loading && !results.length) return 'loading'
  if (error) return 'error'
  if (loading || results.length) return 'results'
  return searched ? 'empty' : 'loading'
}

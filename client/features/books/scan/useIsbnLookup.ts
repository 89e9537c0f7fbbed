import { ref } from 'vue'
import { normalizeIsbn } from '@contract/isbn'
import type { Book, SearchResponse } from '@contract/records'
import { apiRequest } from '@/core/api'

/** Finds the book of an ISBN in the catalogue. */
export function useIsbnLookup() {
  /** `missing` only when the catalogue has said that it doesn't know the book. */
  const phase = ref<'scan' | 'looking' | 'found' | 'missing' | 'failed'>('scan')
  const isbn = ref('')
  const book = ref<Book | null>(null)
  /** Why the last lookup failed. */
  const error = ref('unknown')

  async function lookUp(text = isbn.value) {
    isbn.value = normalizeIsbn(text)
    phase.value = 'looking'
    try {
      const { results } = await apiRequest<SearchResponse>(`/books/search?q=${encodeURIComponent(isbn.value)}&limit=1`)
      book.value = results[0] ?? null
      phase.value = book.value ? 'found' : 'missing'
    } catch (fault) {
      error.value = (fault as { code?: string }).code ?? 'unknown'
      phase.value = 'failed'
    }
  }

  return { phase, isbn, book, error, lookUp }
}

/*
 * Looks up one ISBN in the catalogue and keeps the outcome as a phase, with the found book or the
 * error code beside it.
 */
import { ref } from 'vue'
import { normalizeIsbn } from '@contract/isbn'
import type { Book } from '@contract/records'
import { ApiError } from '@/core/api'
import { call } from '@/core/call'
import { logUnexpectedError } from '@/core/logErrors'

export function useIsbnLookup() {
  /** `missing` means that the catalogue doesn't have the book, and `failed` that the request failed. */
  const phase = ref<'scan' | 'looking' | 'found' | 'missing' | 'failed'>('scan')
  const isbn = ref('')
  const book = ref<Book | null>(null)
  const errorCode = ref('unknown')

  // Defaults to the last ISBN, so a call without an argument is a retry. A failed request ends up
  // in phase and errorCode instead of rejecting, so callers needn't handle it.
  async function lookUp(enteredIsbn = isbn.value) {
    isbn.value = normalizeIsbn(enteredIsbn)
    phase.value = 'looking'
    try {
      const { results } = await call('GET /books/search', { query: { q: isbn.value, limit: 1 } })
      book.value = results[0] ?? null
      phase.value = book.value ? 'found' : 'missing'
    } catch (lookupError) {
      logUnexpectedError(lookupError)
      errorCode.value = lookupError instanceof ApiError ? lookupError.code : 'unknown'
      phase.value = 'failed'
    }
  }

  return { phase, isbn, book, errorCode, lookUp }
}

import { computed, ref, watch } from 'vue'
import { coverColorName } from '@contract/colours'
import { colourHex, type CoverColour } from '@contract/keys'
import type { Id, UserBook } from '@contract/records'
import { isNotFound } from '@/core/api'
import { latestOnly } from '@/core/latest'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'
import { detectCoverColor } from './detectCoverColor'
import { useColorDetect } from './useColorDetect'

/** Lets the reader choose the colour of a cover, and suggests one. The id is null while the sheet is closed. */
export function useColourSheet(bookId: () => Id | null, onSaved: (book: UserBook) => void) {
  const library = useLibraryStore()
  const ui = useUiStore()

  const book = computed(() => library.books.get(bookId() ?? '') ?? null)
  const pickedColour = ref<CoverColour | null>(null)
  watch(bookId, () => { pickedColour.value = null })
  const { isBookMissing, suggestion } = useColourSuggestion(bookId)
  const savedColour = computed(() => coverColorName(book.value?.coverColor))
  const selectedColour = computed(() => pickedColour.value ?? savedColour.value ?? suggestion.value)

  const { busy, run: save } = useAction(async () => {
    const id = bookId()
    const colourName = selectedColour.value
    if (!id || !colourName) return null
    return library.patch(id, { coverColor: colourHex[colourName] })
  }, {
    onSuccess: savedBook => {
      if (!savedBook) return
      ui.toast('slots.colorPick.saved', 'info')
      onSaved(savedBook)
    },
  })

  return { book, isBookMissing, suggestion, pickedColour, selectedColour, busy, save }
}

/** Loads a book into the library store, and suggests the main colour of its cover if the reader wants suggestions. */
function useColourSuggestion(bookId: () => Id | null) {
  const library = useLibraryStore()
  const ui = useUiStore()
  const wantsSuggestions = useColorDetect()
  const isBookMissing = ref(false)
  const suggestion = ref<CoverColour | null>(null)

  const startCall = latestOnly()
  async function loadAndSuggest() {
    const isLatestCall = startCall()
    const id = bookId()
    if (!id) return
    try {
      const { book } = await library.refetch(id)
      if (!isLatestCall() || !wantsSuggestions.value) return
      // The challenge sorts books by this tint, and measuring the cover again can give another colour.
      const mainColour = book.coverTint ?? await detectCoverColor(book)
      if (isLatestCall()) suggestion.value = coverColorName(mainColour)
    } catch (error) {
      if (isLatestCall()) isBookMissing.value = isNotFound(error)
      throw error
    }
  }
  watch(bookId, () => {
    suggestion.value = null
    isBookMissing.value = false
    loadAndSuggest().catch(ui.apiError)
  }, { immediate: true })
  useAutoRefetch(loadAndSuggest)

  return { isBookMissing, suggestion }
}

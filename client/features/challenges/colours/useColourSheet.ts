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

interface Options {
  /** Id of the book, or null while the sheet is closed. */
  book: () => Id | null
  saved: (book: UserBook) => void
}

/** Lets the reader choose the colour of a cover, and suggests one. */
export function useColourSheet({ book: id, saved }: Options) {
  const library = useLibraryStore()
  const ui = useUiStore()
  const isDetecting = useColorDetect()

  const book = computed(() => library.books.get(id() ?? '') ?? null)
  /** Whether the book doesn't exist. */
  const isMissing = ref(false)
  const suggestion = ref<CoverColour | null>(null)
  const pick = ref<CoverColour | null>(null)
  const selected = computed(() => pick.value ?? coverColorName(book.value?.coverColor) ?? suggestion.value)

  const startCall = latestOnly()
  async function load() {
    const [isNewest, askedId] = [startCall(), id()]
    if (!askedId) return
    try {
      const { book } = await library.get(askedId, true)
      if (!isNewest() || !isDetecting.value) return
      const seen = coverColorName(await detectCoverColor(book))
      if (isNewest()) suggestion.value = seen
    } catch (error) {
      if (isNewest()) isMissing.value = isNotFound(error)
      throw error
    }
  }
  watch(id, () => {
    pick.value = suggestion.value = null
    isMissing.value = false
    load().catch(ui.apiError)
  }, { immediate: true })
  useAutoRefetch(load)

  const { busy, run: save } = useAction(async () => {
    const [book, colour] = [id(), selected.value]
    if (!book || !colour) return null
    return library.patch(book, { coverColor: colourHex[colour] })
  }, {
    onSuccess: book => {
      if (!book) return
      ui.toast('slots.colorPick.saved', 'info')
      saved(book)
    },
  })

  return { book, isMissing, suggestion, pick, selected, busy, save }
}

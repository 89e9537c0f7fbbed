import { computed, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { ApiError } from '@/core/api'
import { call } from '@/core/call'
import type { MessageKey } from '@/i18n'
import { booksChanged } from '@/stores/events'
import { useLibraryStore } from '@/stores/library'
import { restoreAfterSignIn } from '@/stores/restoreAfterSignIn'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'
import { withIdempotencyKey } from '@/stores/withIdempotencyKey'
import { encodePhotoJpeg } from '@/utils/browser/encodeImage'
import { firstQueryValue } from '@/utils/browser/query'
import { manualBookErrors, manualBookRequest, type ManualBookForm } from './manualBook'

const maxCoverSidePx = 800

const messageKeys: Record<string, MessageKey> = {
  invalid_isbn: 'find.manual.errIsbn',
  invalid_cover: 'find.manual.errCover',
  too_large: 'find.manual.errCover',
}

const restoreForm = restoreAfterSignIn<ManualBookForm>()

/** Returns the form with the title or ISBN in the page's URL, or with unsaved input from before signing in. */
function useManualBookForm(): ManualBookForm {
  const { query } = useRoute()
  const form = ref<ManualBookForm>({
    title: firstQueryValue(query.title) ?? '',
    author: '',
    pages: '',
    year: '',
    isbn: firstQueryValue(query.isbn) ?? '',
    format: 'paper',
    status: 'tbr',
    cover: null,
  })
  restoreForm(form)
  return form.value
}

/** Adds a book to the reader's library if the catalogue doesn't have it. */
export function useManualBook() {
  const form = useManualBookForm()
  const ui = useUiStore()
  const { saving, saveBook } = useSaveBook(form)

  const hasTriedToSave = ref(false)
  const errors = computed(() => hasTriedToSave.value ? manualBookErrors(form) : {})

  async function setCoverPhoto(photo: File) {
    try {
      form.cover = await encodePhotoJpeg(photo, maxCoverSidePx)
    } catch {
      ui.toast('find.manual.errCover')
    }
  }

  /** Saves the book. Returns false if the form has errors. */
  async function saveIfValid(): Promise<boolean> {
    hasTriedToSave.value = true
    const hasErrors = Object.keys(errors.value).length > 0
    if (hasErrors) return false
    await saveBook()
    return true
  }

  return { form, errors, saving, setCoverPhoto, saveIfValid }
}

function useSaveBook(form: ManualBookForm) {
  const router = useRouter()
  const library = useLibraryStore()
  const ui = useUiStore()

  const postNewBook = withIdempotencyKey((id, fields: ReturnType<typeof manualBookRequest>) =>
    call('POST /books/manual', { body: { id, ...fields } }))

  const { busy: saving, run: saveBook } = useAction(async () => {
    const addedBook = await postNewBook(manualBookRequest(form))
      .finally(() => { void booksChanged.trigger() })
    library.remember(addedBook)
    ui.toast('find.manual.saved', 'info', { title: addedBook.book.title })
    return addedBook
  }, {
    onSuccess: ({ book }) => router.replace(`/book/${book.id}`),
    handleError(error) {
      const messageKey = error instanceof ApiError && messageKeys[error.code]
      if (messageKey) ui.toast(messageKey)
      const isHandled = !!messageKey
      return isHandled
    },
  })
  return { saving, saveBook }
}

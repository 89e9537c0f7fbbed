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

const messageKeyByErrorCode: Record<string, MessageKey> = {
  invalid_isbn: 'find.manual.errIsbn',
  invalid_cover: 'find.manual.errCover',
  too_large: 'find.manual.errCover',
}

const restoreFormAfterSignIn = restoreAfterSignIn<ManualBookForm>()

/** Returns the form with the title or ISBN in the page's URL, or with unsaved input from before signing in. */
function useManualBookForm(): ManualBookForm {
  const { query } = useRoute()
  const restorableForm = ref<ManualBookForm>({
    title: firstQueryValue(query.title) ?? '',
    author: '',
    pages: '',
    year: '',
    isbn: firstQueryValue(query.isbn) ?? '',
    format: 'paper',
    status: 'tbr',
    cover: null,
  })
  restoreFormAfterSignIn(restorableForm)
  return restorableForm.value
}

/** Adds a book that is missing from the catalogue to the reader's library. */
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

  /** Shows errors from now on, and returns whether there are none. */
  function validate(): boolean {
    hasTriedToSave.value = true
    return Object.keys(errors.value).length === 0
  }

  return { form, errors, saving, setCoverPhoto, validate, saveBook }
}

function useSaveBook(form: ManualBookForm) {
  const router = useRouter()
  const library = useLibraryStore()
  const ui = useUiStore()

  const postNewBook = withIdempotencyKey((id, fields: ReturnType<typeof manualBookRequest>) =>
    call('POST /books/manual', { body: { id, ...fields } }))

  const { busy: saving, run: saveBook } = useAction(async () => {
    // The book may have been added even if the response got lost, so refetch books after errors, too.
    const refetchBooks = () => { void booksChanged.trigger() }
    const addedBook = await postNewBook(manualBookRequest(form)).finally(refetchBooks)
    library.remember(addedBook)
    ui.toast('find.manual.saved', 'info', { title: addedBook.book.title })
    return addedBook
  }, {
    onSuccess: ({ book }) => router.replace(`/book/${book.id}`),
    handleError(error) {
      const messageKey = error instanceof ApiError && messageKeyByErrorCode[error.code]
      if (messageKey) ui.toast(messageKey)
      const isHandled = !!messageKey
      return isHandled
    },
  })
  return { saving, saveBook }
}

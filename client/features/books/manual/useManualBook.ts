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

const longestSideOfCover = 800

const errorKeys: Record<string, MessageKey> = {
  invalid_isbn: 'find.manual.errIsbn',
  invalid_cover: 'find.manual.errCover',
  too_large: 'find.manual.errCover',
}

const keepForm = restoreAfterSignIn<ManualBookForm>()

/** Adds a book that is missing in the catalogue to the reader's library. */
export function useManualBook() {
  const route = useRoute()
  const router = useRouter()
  const library = useLibraryStore()
  const ui = useUiStore()

  const input = ref<ManualBookForm>({
    title: firstQueryValue(route.query.title) ?? '',
    author: '',
    pages: '',
    year: '',
    isbn: firstQueryValue(route.query.isbn) ?? '',
    format: 'paper',
    status: 'tbr',
    cover: null,
  })
  keepForm(input)
  const form = input.value

  /** Whether the reader has tried to save. Errors are only shown afterwards. */
  const tried = ref(false)
  const errors = computed(() => tried.value ? manualBookErrors(form) : {})

  async function setCoverPhoto(photo: File) {
    try {
      form.cover = await encodePhotoJpeg(photo, longestSideOfCover)
    } catch {
      ui.toast('find.manual.errCover')
    }
  }

  const sendBook = withIdempotencyKey((id, book: ReturnType<typeof manualBookRequest>) =>
    call('POST /books/manual', { body: { id, ...book } }))

  const { busy: saving, run: send } = useAction(async () => {
    const added = await sendBook(manualBookRequest(form))
      .finally(() => { void booksChanged.trigger() })
    library.remember(added)
    ui.toast('find.manual.saved', 'info', { title: added.book.title })
    return added
  }, {
    onSuccess: ({ book }) => router.replace(`/book/${book.id}`),
    handleError(error) {
      const key = error instanceof ApiError && errorKeys[error.code]
      if (key) ui.toast(key)
      return !!key
    },
  })

  /** Saves the book. Returns false if the form has errors. */
  async function save(): Promise<boolean> {
    tried.value = true
    if (Object.keys(errors.value).length) return false
    await send()
    return true
  }

  return { form, errors, saving, setCoverPhoto, save }
}

import { computed, onScopeDispose, reactive, ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { UserBook } from '@contract/records'
import { ApiError, apiRequest } from '@/core/api'
import type { MessageKey } from '@/i18n'
import { booksChanged } from '@/stores/channel'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { encodePhotoJpeg } from '@/utils/browser/encodeImage'
import { firstQueryValue } from '@/utils/browser/query'
import { manualBookErrors, manualBookRequest, type ManualBookForm } from './manualBook'

const longestSideOfCover = 800

const errorKeys: Record<string, MessageKey> = {
  invalid_isbn: 'find.manual.errIsbn',
  invalid_cover: 'find.manual.errCover',
  too_large: 'find.manual.errCover',
}

/** Adds a book that the catalogue doesn't have, and puts it on the reader's shelf. */
export function useManualBook() {
  const route = useRoute()
  const router = useRouter()
  const library = useLibraryStore()
  const ui = useUiStore()

  const form = reactive<ManualBookForm>({
    title: firstQueryValue(route.query.title) ?? '',
    author: '',
    pages: '',
    year: '',
    isbn: firstQueryValue(route.query.isbn) ?? '',
    format: 'paper',
    status: 'tbr',
    cover: null,
  })
  const saving = ref(false)
  let left = false
  onScopeDispose(() => { left = true })

  /** Nothing is called wrong before the reader has tried to save. */
  const tried = ref(false)
  const errors = computed(() => tried.value ? manualBookErrors(form) : {})

  async function takePhoto(photo: File) {
    try {
      form.cover = await encodePhotoJpeg(photo, longestSideOfCover)
    } catch {
      ui.toast('find.manual.errCover')
    }
  }

  /** False while something in the form isn't right. */
  async function save(): Promise<boolean> {
    tried.value = true
    if (Object.keys(errors.value).length) return false
    if (saving.value) return true
    saving.value = true
    try {
      const added = await apiRequest<UserBook>('/books/manual', { method: 'POST', body: manualBookRequest(form) })
        .finally(() => { void booksChanged.trigger() })
      library.remember(added)
      ui.toast('find.manual.saved', 'info', { title: added.book.title })
      if (!left) await router.replace(`/book/${added.book.id}`)
    } catch (error) {
      const key = error instanceof ApiError && errorKeys[error.code]
      if (key) ui.toast(key)
      else ui.apiError(error)
    } finally {
      saving.value = false
    }
    return true
  }

  return { form, errors, saving, takePhoto, save }
}

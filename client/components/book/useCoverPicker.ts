import { computed, ref, watch } from 'vue'
import { coverChoices, type CoverChoiceKind } from '@contract/keys'
import type { BookCover, CoverChoice, Id } from '@contract/records'
import { apiRequest } from '@/core/api'
import { latestCall } from '@/core/latest'
import { useTranslate } from '@/i18n'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { encodePhotoJpeg } from '@/utils/browser/encodeImage'
import { languageName } from '@/utils/texts/languageName'

export interface CoverTile {
  kind: CoverChoiceKind
  /** The kind, or the id of an edition. */
  key: string
  src: string | null
  name: string
  sub: string
}

interface CoverPicker {
  bookId: () => Id
  isOpen: () => boolean
  /** The server has taken the choice, and the reader's own books show it. */
  chosen: (cover: BookCover) => void
}

const kinds: readonly string[] = coverChoices
const badPhotoCodes = ['invalid_image', 'image_too_large']

/** The covers that a book can have for this reader, and the one they choose. */
export function useCoverPicker({ bookId, isOpen, chosen }: CoverPicker) {
  const ui = useUiStore()
  const library = useLibraryStore()
  const { t, locale } = useTranslate()

  const choices = ref<CoverChoice | null>(null)
  const selected = ref<string | null>(null)
  const uploading = ref(false)
  const saving = ref(false)

  const takeTurn = latestCall()
  watch(isOpen, open => { if (open) void load() }, { immediate: true })

  async function load() {
    const isNewest = takeTurn()
    choices.value = null
    try {
      const answer = await apiRequest<CoverChoice>(`/books/${bookId()}/covers`)
      if (!isNewest()) return
      choices.value = answer
      selected.value = selectionOf(answer)
    } catch (error) {
      if (isNewest()) ui.apiError(error)
    }
  }

  const ownTiles = computed(() => {
    const photo = choices.value?.photoUrl
    return [
      tile('plain', null, t('covers.plainName'), t('covers.plainBy')),
      ...photo ? [tile('photo', photo, t('covers.photoMine'), t('covers.photoMineSub'))] : [],
    ]
  })

  const sharedTiles = computed(() => {
    const { workCoverUrl, editions = [] } = choices.value ?? {}
    return [
      ...workCoverUrl ? [tile('work', workCoverUrl, t('covers.current'), t('covers.currentSub'))] : [],
      ...editions.map(({ id, coverUrl, publisher, language, year }) => {
        const details = [languageName(language, locale.value), year].filter(Boolean).join(' · ')
        return tile('edition', coverUrl, publisher || t('covers.edition'), details, id)
      }),
    ]
  })

  const hasPhoto = computed(() => !!choices.value?.photoUrl)
  /** Only a photo could give this book another cover. */
  const isEmpty = computed(() => !!choices.value && !choices.value.editions.length && !hasPhoto.value)

  function take(cover: BookCover) {
    library.showCover(cover)
    chosen(cover)
  }

  async function upload(file: File) {
    if (uploading.value) return
    uploading.value = true
    // The sheet may show another book by the time the photo is ready.
    const photographed = bookId()
    try {
      const image = await encodePhotoJpeg(file, 800)
      const cover = await apiRequest<BookCover>(`/books/${photographed}/cover-photo`, { method: 'PUT', body: { image } })
      ui.toast('covers.photoSaved', 'info')
      take(cover)
    } catch (error) {
      const { code } = error as { code?: string }
      if (!code || badPhotoCodes.includes(code)) ui.toast('covers.photoError')
      else ui.apiError(error)
    } finally {
      uploading.value = false
    }
  }

  async function save() {
    const key = selected.value
    if (saving.value || !key) return
    saving.value = true
    try {
      const body = kinds.includes(key) ? { choice: key } : { choice: 'edition', editionId: key }
      take(await apiRequest<BookCover>(`/books/${bookId()}/cover-choice`, { method: 'PUT', body }))
    } catch (error) {
      ui.apiError(error)
    } finally {
      saving.value = false
    }
  }

  return { choices, selected, ownTiles, sharedTiles, hasPhoto, isEmpty, uploading, saving, upload, save }
}

const tile = (kind: CoverChoiceKind, src: string | null, name: string, sub: string, key: string = kind): CoverTile =>
  ({ kind, key, src, name, sub })

function selectionOf({ choice, editionId, workCoverUrl }: CoverChoice): string {
  if (choice === 'edition' && editionId) return editionId
  return choice === 'work' && !workCoverUrl ? 'plain' : choice
}

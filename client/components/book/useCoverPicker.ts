/*
 * Loads the covers on offer each time the sheet opens, turns them into tiles, and sends the
 * reader's choice or a new photo to the server. The tiles are computed from `choices`, and the
 * selection is the key of one of them. Saving and uploading both end in `applyCover`, which
 * updates the library before it tells the caller, so the caller can rely on the new cover being in
 * the store.
 */
import { computed, ref, watch } from 'vue'
import type { CoverChoiceKind } from '@contract/keys'
import type { BookCover, CoverChoice, Id } from '@contract/records'
import { ApiError } from '@/core/api'
import { call } from '@/core/call'
import { latestOnly } from '@/core/latest'
import { useTranslate } from '@/i18n'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'
import { encodePhotoJpeg } from '@/utils/browser/encodeImage'
import { languageName } from '@/utils/texts/languageName'

export interface CoverTile {
  kind: CoverChoiceKind
  /** Kind of the cover, or id of an edition. */
  key: string
  /**
   * Null for the plain cover, which has no picture.
   */
  src: string | null
  name: string
  sub: string
}

interface CoverPickerOptions {
  bookId: () => Id
  isOpen: () => boolean
  /** Called when the choice is saved and shown in the library. */
  onChosen: (cover: BookCover) => void
}

/**
 * Keys that name a kind of cover. Any other key is taken for the id of an edition, so ids must not
 * equal these words.
 */
const choicesWithoutEdition = ['plain', 'work', 'photo'] as const
const badPhotoCodes = ['invalid_image', 'image_too_large']
const photoLongSide = 800

/** Loads the covers that the reader can choose for a book, and saves the choice. */
export function useCoverPicker({ bookId, isOpen, onChosen }: CoverPickerOptions) {
  const ui = useUiStore()
  const library = useLibraryStore()
  const { t, locale } = useTranslate()

  const choices = ref<CoverChoice | null>(null)
  const selected = ref<string | null>(null)

  const startCall = latestOnly()
  watch(isOpen, open => { if (open) void load() }, { immediate: true })

  async function load() {
    const isNewest = startCall()
    // Cleared first, so that the covers of the previous book don't show while the new ones load.
    choices.value = null
    try {
      const loadedChoices = await call('GET /books/:id/covers', { params: { id: bookId() } })
      if (!isNewest()) return
      choices.value = loadedChoices
      selected.value = currentTileKey(loadedChoices)
    } catch (error) {
      // A load that a newer one has replaced fails silently, since its covers are no longer
      // wanted.
      if (isNewest()) ui.apiError(error)
    }
  }

  // The plain tile needs nothing from the server, so there is a tile even while the choices load.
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
        // Empty parts are dropped before joining: Dutch and 2019 give "Dutch · 2019", and a
        // missing year gives "Dutch" without a separator.
        const details = [languageName(language, locale.value), year].filter(Boolean).join(' · ')
        return tile('edition', coverUrl, publisher || t('covers.edition'), details, id)
      }),
    ]
  })

  const hasPhoto = computed(() => !!choices.value?.photoUrl)
  /** Whether the book has neither editions with covers nor a photo, so that the sheet asks for a photo. */
  const isEmpty = computed(() => !!choices.value && !choices.value.editions.length && !hasPhoto.value)

  function applyCover(cover: BookCover) {
    library.showCover(cover)
    onChosen(cover)
  }

  const { busy: uploading, run: upload } = useAction(async (file: File) => {
    // Remember the book, since the sheet may show another book when the photo is ready.
    const params = { id: bookId() }
    // Any failure to encode becomes null and ends here with a message, before a request is sent.
    const image = await encodePhotoJpeg(file, photoLongSide).catch(() => null)
    if (!image) return ui.toast('covers.photoError')
    const cover = await call('PUT /books/:id/cover-photo', { params, body: { image } })
    ui.toast('covers.photoSaved', 'info')
    applyCover(cover)
  }, {
    // Covers photos that could be encoded here but that the server refuses. The result is true
    // only for those, and other errors are left to `useAction`.
    handleError(error) {
      const isBadPhoto = error instanceof ApiError && badPhotoCodes.includes(error.code)
      if (isBadPhoto) ui.toast('covers.photoError')
      return isBadPhoto
    },
  })

  const { busy: saving, run: save } = useAction(async () => {
    const tileKey = selected.value
    if (!tileKey) return
    const choice = choicesWithoutEdition.find(kind => kind === tileKey)
    // The key "photo" gives `{ choice: 'photo' }`, while "e2" gives the choice `edition` with `e2`
    // as its id.
    const body = choice ? { choice } : { choice: 'edition' as const, editionId: tileKey }
    applyCover(await call('PUT /books/:id/cover-choice', { params: { id: bookId() }, body }))
  })

  return { choices, selected, ownTiles, sharedTiles, hasPhoto, isEmpty, uploading, saving, upload, save }
}

const tile = (kind: CoverChoiceKind, src: string | null, name: string, sub: string, key: string = kind): CoverTile =>
  ({ kind, key, src, name, sub })

function currentTileKey({ choice, editionId, workCoverUrl }: CoverChoice): string {
  if (choice === 'edition' && editionId) return editionId
  // Without a work cover there is no tile for it, so the plain tile is selected instead.
  const isMissing = choice === 'work' && !workCoverUrl
  return isMissing ? 'plain' : choice
}

import { computed, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { isSkinId, type SkinId } from '@contract/bookcases'
import { tabs } from '@contract/keys'
import type { Id, ShelfEntry, UserBook } from '@contract/records'
import { useTranslate } from '@/i18n'
import { readerChanged } from '@/stores/events'
import { splitIntoCases } from '@/utils/bookcase/bookcaseCases'
import { shelfKey } from '@/utils/bookcase/sharedBookcase'
import { sortShelfBooks } from '@/utils/bookcase/shelfSorting'
import { plateTexts } from '../plateTexts'

/** Data of a shared bookcase, with its books converted for the bookcase components. */
export interface SharedCaseSource {
  skin: string
  shelves: ShelfEntry[]
  books: UserBook[]
  /** Keys of the shelves of each book, in the order of `books`. */
  bookShelves: string[][]
}

const [showDecor, caseOrder, sort] = [true, 'newest', 'date'] as const

const openFirstCase = () => ({ tab: ref(''), caseIndex: ref(0) })

/** The shelf and case that were last open in each bookcase, by its owner. */
const lastOpenCases = new Map<Id, ReturnType<typeof openFirstCase>>()
readerChanged.on(() => lastOpenCases.clear())

function reopenCase(ownerId: Id) {
  const lastOpenCase = lastOpenCases.get(ownerId) ?? openFirstCase()
  lastOpenCases.set(ownerId, lastOpenCase)
  return lastOpenCase
}

/**
 * State of a shared bookcase. Its books are always sorted by date, the latest first. With `ownerId`, it opens at
 * the shelf and case that the reader last looked at, such as before opening the page of a book.
 */
export function useSharedCase(source: MaybeRefOrGetter<SharedCaseSource | null | undefined>, ownerId?: Id) {
  const { t, locale } = useTranslate()
  const { tab, caseIndex } = ownerId ? reopenCase(ownerId) : openFirstCase()
  // Keep this watcher above the next one, which runs immediately and changes `tab` if its shelf is no longer shared.
  watch(tab, () => { caseIndex.value = 0 })

  const shelfKeys = computed(() => toValue(source)?.shelves.map(shelfKey) ?? [])
  watch(() => shelfKeys.value.join('|'), () => {
    if (!shelfKeys.value.includes(tab.value)) tab.value = shelfKeys.value[0] ?? ''
  }, { immediate: true })

  const skin = computed<SkinId>(() => {
    const sharedSkin = toValue(source)?.skin
    return isSkinId(sharedSkin) ? sharedSkin : 'basis'
  })

  const pages = computed(() => {
    const books = booksOnShelf(toValue(source), tab.value)
    const sortedBooks = sortShelfBooks(books, sort, tab.value, skin.value, locale.value)
    return splitIntoCases(sortedBooks, skin.value, showDecor, caseOrder, sort)
  })
  const plates = computed(() => plateTexts(pages.value, { tab: tab.value, sort, locale: locale.value, t }))

  return { tab, caseIndex, skin, pages, plates, label: (shelf: ShelfEntry) => shelfLabel(shelf, t) }
}

function booksOnShelf(source: SharedCaseSource | null | undefined, key: string): UserBook[] {
  if (!source) return []
  const isStatus = (tabs as readonly string[]).includes(key)
  if (isStatus) return source.books.filter(({ status }) => status === key)
  return source.books.filter((_, index) => source.bookShelves[index]?.includes(key))
}

export const shelfLabel = ({ key, name }: ShelfEntry, t: ReturnType<typeof useTranslate>['t']): string =>
  key === 'custom' ? name ?? '' : t(`kast.tabs.${key}`)

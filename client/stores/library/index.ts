import { defineStore } from 'pinia'
import { ref, shallowRef } from 'vue'
import type { Format, Status } from '@contract/keys'
import type {
  BookCover, ChangedUserBook, Day, EarnedBadge, Id, ProgressResult, UserBook,
} from '@contract/records'
import { apiRequest, isGone } from '@/core/api'
import { freshAnswers } from '@/core/latest'
import type { SentSession } from '@/core/sendSession'
import { dayKey } from '@/utils/dates/days'
import { bookRemoved, booksChanged, readerChanged } from '../channel'
import { useCachedBooks } from './cachedBooks'
import { useHome } from './home'
import { useSessions } from './sessions'
import { withUnsentPlaces } from './unsent'

/** What the reader says about a book while adding it. */
export interface NewBookDetails {
  format?: Format
  startedOn?: Day
  finishedOn?: Day
}

export type BookChanges = Partial<Pick<
  UserBook, 'status' | 'startedOn' | 'finishedOn' | 'format' | 'pageCount' | 'rating' | 'coverColor'
>>

/** The reader's own books: the only place that holds them, and where one is added, changed, read or removed. */
export const useLibraryStore = defineStore('library', () => {
  const { ask, outdate } = freshAnswers()
  booksChanged.on(outdate)
  const write = <Answer>(path: string, method: string, body?: object) =>
    apiRequest<Answer>(path, { method, body }).finally(() => { void booksChanged.trigger() })

  /** The reader's sessions of which the server may not know. */
  const unsent = shallowRef<SentSession[]>([])
  const {
    books, readingsOf, setBooks, keepBooks, dropBook, changeBook, movesUnderWay, emptyBooks,
  } = useCachedBooks(told => withUnsentPlaces(told, unsent.value))
  const { emptyHome, ...home } = useHome({ unsent, books, keepBooks, movesUnderWay, ask, write })
  const { emptySessions, ...sessions } = useSessions({ unsent, books, setBooks, keepBooks, setToday: home.setToday })
  /** Awards for books just finished; the page that celebrates takes its entry. */
  const finishBadges = ref<Record<Id, EarnedBadge[]>>({})

  readerChanged.on(() => {
    emptyBooks()
    emptyHome()
    finishBadges.value = {}
    emptySessions()
  })

  /** Takes in a book that was made or changed elsewhere than here; one that nobody knew is new. */
  function remember(book: UserBook): UserBook {
    setBooks([book], true)
    return book
  }

  async function get(id: Id, force = false): Promise<UserBook> {
    const known = books.value[id]
    if (known && !force) return known
    try {
      const told = await ask(() => apiRequest<UserBook>(pathOf(id)))
      const [book = told] = keepBooks([told])
      return book
    } catch (error) {
      // The reader has removed it meanwhile.
      if (known && !(id in books.value)) return known
      throw error
    }
  }

  const list = async (status?: Status): Promise<UserBook[]> =>
    keepBooks(await ask(() => apiRequest<UserBook[]>(status ? `/library?status=${status}` : '/library')))

  async function add(bookId: Id, status: Status = 'reading', scanned = false, details: NewBookDetails = {}) {
    const body = { bookId, status, localDate: dayKey(), ...(scanned && { scanned }), ...details }
    return remember(await write<UserBook>('/library', 'POST', body))
  }

  async function patch(id: Id, fields: BookChanges): Promise<UserBook> {
    const body = { ...fields, localDate: dayKey() }
    const send = () => write<ChangedUserBook>(pathOf(id), 'PATCH', body)
    const answer = await changeBook(id, fields, send, withoutBadges)
    if (fields.status === 'read') finishBadges.value[id] = answer.newBadges
    return books.value[id] ?? withoutBadges(answer)
  }

  /** Begins a book that stands on another shelf. */
  const startReading = ({ id, startedOn }: UserBook): Promise<UserBook> =>
    patch(id, { status: 'reading', ...(!startedOn && { startedOn: dayKey() }) })

  /** A work is private with all its readings. */
  async function setPrivate(book: UserBook, isPrivate: boolean) {
    const marked = { private: isPrivate }
    await changeBook(book.id, marked, () => write(`${pathOf(book.id)}/private`, 'PUT', marked),
      () => ({ ...books.value[book.id] ?? book, ...marked }))
    const others = readingsOf(book.book.id).filter(({ id }) => id !== book.id)
    setBooks(others.map(reading => ({ ...reading, ...marked })))
  }

  /** The reader sees a work under another cover from now on. */
  function showCover({ id: workId, coverUrl, coverTint = null }: BookCover) {
    setBooks(readingsOf(workId).map(reading => ({ ...reading, book: { ...reading.book, coverUrl, coverTint } })))
  }

  /** Takes a book out of the library, but only when the server has agreed: its history goes with it. */
  async function remove(id: Id, workId = books.value[id]?.book.id) {
    await write(pathOf(id), 'DELETE').catch(error => {
      // Removed on another device: that is what the reader wants.
      if (!isGone(error)) throw error
    })
    void bookRemoved.trigger({ userBookId: id, workId: workId ?? null })
    dropBook(id, workId)
  }

  /** A percentage counts only for a book without any page total. */
  async function progress(id: Id, page: number, minutes: number, percent?: number): Promise<ProgressResult> {
    const body = { page, minutes, percent, localDate: dayKey() }
    const send = () => write<ProgressResult>(`${pathOf(id)}/progress`, 'POST', body)
    const place = { progressPage: page, ...(percent !== undefined && { percent }) }
    const result = await changeBook(id, place, send, answer => answer.userBook)
    home.setToday(result.today, result.userBook)
    return result
  }

  const reread = async (id: Id) => remember(await write<UserBook>(`${pathOf(id)}/reread`, 'POST'))

  return {
    books, finishBadges, ...sessions, ...home, readingsOf, movesUnderWay,
    remember, keepBooks, get, list, add, patch, startReading, setPrivate, showCover, remove, progress, reread,
  }
})

/** An id may come from an address, where anything can stand. */
const pathOf = (id: Id) => `/library/${encodeURIComponent(id)}`

const withoutBadges = ({ newBadges: _, ...book }: ChangedUserBook): UserBook => book

// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Locale } from '@contract/keys'
import type { Book, BookDetail } from '@contract/records'
import { loadFallbackTexts, translator } from '@/i18n'
import { refetchNeeded } from '@/stores/events'
import { useLibraryStore } from '@/stores/library'
import { updateSettingsSummary } from '@/stores/settingsSummary'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { useAddToShelf } from '../sheets/useAddToShelf'
import BookDetailBody from './BookDetailBody.vue'
import { bookMetaLine, cleanDescription } from './bookTexts'
import { shareBookLink } from './shareBookLink'
import { useBook } from './useBook'

beforeAll(loadFallbackTexts)
// One test switches warnDisplay to 'always', so every test starts from 'tap' again.
beforeEach(() => {
  setActivePinia(createPinia())
  updateSettingsSummary({ warnDisplay: 'tap' })
})

// Everything from a line of three or more dashes, or from a '([source' line, is dropped. Two
// dashes are ordinary text, and [1] stays because no address in parentheses follows it.
// Underscores disappear even inside a word.
test.for([
  [null, ''],
  ['[Moby Dick](https://example.org/a_b)', 'Moby Dick'],
  ['A *very* white_ish whale [1].\r\n\r\nThe end.  ', 'A very whiteish whale [1].\r\n\r\nThe end.'],
  ['The sea.\n----------\nAlso: [Omoo](/works/1)', 'The sea.'],
  ['The sea.\r\n([source][1])\n\n[1]: https://example.org', 'The sea.'],
  ['A ship -- and\n--two lines', 'A ship -- and\n--two lines'],
])('the description %j is shown as %j', ([raw, clean]) => {
  expect(cleanDescription(raw ?? null)).toBe(clean)
})

// Zero pages count as unknown, just like null. Ratings are rounded to one decimal, so 4.26 becomes
// 4,3 in Dutch, and negative years are written as years before Christ.
test('the line below a book\'s title leaves out unknown details', () => {
  const line = (averageRating: number | null, pages: number | null, firstPublished: number | null, locale: Locale = 'en') =>
    bookMetaLine({ averageRating, pages, firstPublished }, translator.t, locale)
  expect(line(4, 342, 1847)).toBe('★ 4.0 · 342 pp. · 1847')
  expect(line(4.26, 0, null, 'nl')).toBe('★ 4,3')
  expect(line(null, null, null)).toBe('')
  expect([line(null, null, -750), line(null, null, -750, 'de')]).toEqual(['750 BC', '750 v. Chr.'])
})

/**
 * Starts from a book without any extras, so each test names only the fields it is about.
 */
const detail = (fields: Partial<BookDetail>) => ({
  description: null, moods: [], pace: null, commonWarnings: [], warningsCount: 0, reviewsCount: 0, latestReviews: [],
  ...fields,
}) as unknown as BookDetail
const review = { initial: 'I', displayName: 'Ines', rating: null, text: 'He did it.', spoiler: true }
/**
 * RouterLink is replaced by a plain link that keeps its content, so no router has to be installed.
 */
const show = (fields: Partial<BookDetail>) =>
  mount(BookDetailBody, { props: { book: detail(fields) }, global: { stubs: { RouterLink: { template: '<a><slot /></a>' } } } })

test('the book page shows up to three moods, the pace and the warnings', async () => {
  // 'future' stands for a mood this client has no text for, and it appears as its raw key. 'sad'
  // is the fourth mood and is left out.
  const body = show({ moods: ['dark', 'tense', 'future' as 'sad', 'sad'], pace: 'slow', warningsCount: 1 })
  const chips = body.get('.chips')
  expect([...chips.element.children].map(chip => chip.textContent?.trim()))
    .toEqual(['Dark', 'Tense', 'future', 'Slow pace', '1 trigger warning'])
  // With warnDisplay on 'tap', the chip holds only the number of warnings, and a click asks the
  // parent to show them.
  await chips.get('button').trigger('click')
  expect(body.emitted('warnings')).toHaveLength(1)

  // Without moods, pace or warnings, the whole row is missing rather than empty.
  expect(show({}).find('.chips').exists()).toBe(false)

  updateSettingsSummary({ warnDisplay: 'always' })
  const open = show({ warningsCount: 2, commonWarnings: ['war', 'future' as 'war'] })
  // The heading and the topics are separate elements, so their texts run together here. An unknown
  // topic also appears as its key.
  expect(open.get('[data-testid="warning-topics"]').text()).toBe('Trigger warningsWarfuture')
  expect(open.find('.warnings').exists()).toBe(false)
})

test('a review with spoilers is hidden until the reader opens it', async () => {
  const body = show({ latestReviews: [review], reviewsCount: 1 })
  expect(body.text()).not.toContain(review.text)
  // The only review is already on the page, so there is no link to all of them.
  expect(body.text()).not.toContain('All 1')
  await body.get('article button').trigger('click')
  expect(body.text()).toContain(`“${review.text}”`)
})

test('a long review shows only its beginning until the reader expands it', async () => {
  // The text is 1208 characters long, and its last words show whether it was cut.
  const text = `${'So it goes. '.repeat(100)}The end.`
  const body = show({ latestReviews: [{ ...review, text }], reviewsCount: 1 })
  // The review is marked as a spoiler, so the first click only reveals it. The button for
  // expanding comes after that.
  await body.get('article button').trigger('click')
  expect(body.text()).not.toContain('The end.')
  const toggle = body.get('article button[aria-expanded="false"]')
  await toggle.trigger('click')
  // The same button is used to collapse the text again, so it has to survive the expansion and
  // only change its state.
  expect([toggle.attributes('aria-expanded'), body.text()]).toEqual(['true', expect.stringContaining(text)])
  await toggle.trigger('click')
  expect(body.text()).not.toContain('The end.')
})

test('a review without text shows only its stars', () => {
  // One text is empty and one is only a space, and both count as no text. The first is also marked
  // as a spoiler, yet there is nothing to hide.
  const wordless = [{ ...review, text: '', rating: 4 }, { ...review, text: ' ', spoiler: false }]
  const body = show({ latestReviews: wordless, reviewsCount: 2 })
  // 'IInes' is the initial followed by the name. Stars add no text, and neither a spoiler button
  // nor empty quotation marks may appear.
  expect(body.findAll('article').map(card => card.text())).toEqual(['IInes', 'IInes'])
})

test('if there is no share sheet, the link to a book is copied, or a failure is reported', async () => {
  const writeText = vi.fn(() => Promise.resolve())
  // This navigator has a clipboard but no share function, which forces the fallback to copying.
  vi.stubGlobal('navigator', { clipboard: { writeText } })
  await shareBookLink('Emma', 'w1')
  // Only the next copy fails, so the two calls give one success and one error toast.
  writeText.mockRejectedValueOnce(new Error())
  await shareBookLink('Emma', 'w1')
  await flushPromises()
  expect(writeText).toHaveBeenCalledWith(`${location.origin}/book/w1`)
  expect(useUiStore().toasts.map(({ key, kind }) => [key, kind]))
    .toEqual([['book.linkCopied', 'info'], ['errors.unknown', 'error']])
})

test('removing a reread shows the first reading again, and removing the first reading also removes the review', async () => {
  const emma = { id: 'w1', title: 'Emma' }
  // The first reading has index 0 and the reread index 1.
  const reading = (id: string, rereadIndex: number) => ({ id, status: 'reading', rereadIndex, coverColor: null, book: emma })
  const loaded = (myBook: unknown) => ({ ...emma, coverUrl: null, myBook, latestReviews: myBook ? [review] : [] })
  const server = fakeServer({ 'GET /books/w1': loaded(reading('second', 1)), 'GET /library/second': reading('second', 1) })
  const library = useLibraryStore()
  const { book, detail, userBook, load } = useBook('w1')
  // Fills the library before the page loads, so the title can be checked without the book's
  // details.
  await library.get('second')
  expect(book.value?.title, 'the title is known from the library').toBe('Emma')
  await load()

  // These answers must be in place before the removal, because removing a reading makes the page
  // load the book again.
  Object.assign(server.rules, {
    'GET /books/w1': loaded(reading('first', 0)), 'DELETE /library/second': undefined, 'DELETE /library/first': undefined,
  })
  await library.remove('second')
  // The removed reading disappears at once. The earlier one appears only when the reload has
  // finished, hence the wait.
  expect(userBook.value).toBeNull()
  await vi.waitFor(() => expect(userBook.value?.id).toBe('first'))
  server.rules['GET /books/w1'] = loaded(null)
  await library.remove('first')
  // The review is gone only after the second reload, so the test waits for the empty list before
  // it checks the reading.
  await vi.waitFor(() => expect(detail.value?.latestReviews).toEqual([]))
  expect(userBook.value).toBeNull()
})

test('a failure to load a book is reported once, not again after automatic retries', async () => {
  // Without rules, requests stay open until the test answers them.
  const server = fakeServer()
  const { load, failed } = useBook('w1')
  const ui = useUiStore()
  const loading = load()
  server.call('GET /books/w1').refuse('unknown', 500)
  await loading
  expect(ui.toasts).toHaveLength(1)

  ui.toasts = []
  // No book is shown yet, so the refetch goes through load() again, but with the quiet error
  // report. The page still counts as failed, and no second toast appears.
  void refetchNeeded.trigger()
  await flushPromises()
  server.call('GET /books/w1').refuse('unknown', 500)
  await flushPromises()
  expect([failed.value, ui.toasts]).toEqual([true, []])
})

test('the book page shows the status of the book, even if it was added while the page loaded', async () => {
  const emma = { id: 'w1', title: 'Emma', myBook: null }
  const mine = { id: 'mine', status: 'tbr', book: emma }
  const server = fakeServer()
  const { detail, load } = useBook('w1')
  const { open, pick } = useAddToShelf()
  open(emma as unknown as Book)
  const adding = pick('tbr')
  const loading = load()
  // Keeps hold of the first request, which was sent before the book was added.
  const early = server.call('GET /books/w1')
  server.call('POST /library').answer(mine)
  await adding
  // This answer is out of date, because it still has no myBook. It must not be shown as the final
  // state, so the book is requested again.
  early.answer(emma)
  // Waits until the open request is a different one from the first.
  await vi.waitFor(() => expect(server.call('GET /books/w1')).not.toBe(early))
  server.call('GET /books/w1').answer({ ...emma, myBook: mine })
  await loading
  expect(detail.value?.myBook?.id).toBe('mine')

  // The patch isn't awaited: the new status has to be visible in both places before the server
  // answers.
  void useLibraryStore().patch('mine', { status: 'dnf' })
  expect(detail.value).toMatchObject({ myStatus: 'dnf', myBook: { status: 'dnf' } })
})

test('the book page shows the new status after the book is added to a shelf', async () => {
  const emma = { id: 'w1', title: 'Emma', myBook: null }
  const server = fakeServer({ 'GET /books/w1': emma })
  const { detail, load } = useBook('w1')
  await load()
  const { open, pick } = useAddToShelf()
  open(emma as unknown as Book)
  const adding = pick('reading')
  server.call('POST /library').answer({ id: 'mine', status: 'reading', book: emma })
  await adding
  // The rule for GET still answers without myBook, so the new reading has to come from adding the
  // book, not from another load.
  expect(detail.value?.myBook?.id).toBe('mine')
})

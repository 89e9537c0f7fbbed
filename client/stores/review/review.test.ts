// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import type { BookReview, CurrentUser, UserBook } from '@contract/records'
import { fakeServer } from '@/testing/fakeServer'
import { emptyReviewDraft } from '@/utils/reading/reviewDraft'
import { useAuthStore } from '../auth'
import { refetchNeeded, readerChanged } from '../events'
import { useLibraryStore } from '../library'
import { useUiStore } from '../ui'
import { findUnsentReview } from './unsentReview'
import { useReviewStore } from '.'

/**
 * Starts from a complete empty draft, so that loading it adds no further fields and whole drafts
 * can be compared.
 */
const postedReview = { ...emptyReviewDraft(), text: 'Moors.', rating: 4 }

// Renews only the stores, not local storage. Tests that sign in therefore use reader ids of their
// own, so that they don't restore each other's drafts.
beforeEach(() => setActivePinia(createPinia()))

/** Opens a review that has already been posted. */
async function openReview() {
  // A request with a rule is answered without further help. Others stay pending until the test
  // answers, refuses or drops them, which lets a test act in between.
  const server = fakeServer({ 'GET /library/heights/review': postedReview })
  const review = useReviewStore()
  await review.load('heights', 4)
  return { server, review }
}

test('a new review starts with the book\'s rating, and sends all fields', async () => {
  // Without a posted review, the merge before a post takes the rating from the book itself, so
  // this rule is needed as well.
  const server = fakeServer({ 'GET /library/emma': { rating: 5 } })
  const review = useReviewStore()
  const loading = review.load('emma', 4.5)
  server.call('GET /library/emma/review').refuse('not_found', 404)
  await loading
  expect(review.draft).toEqual({ ...emptyReviewDraft(), rating: 4.5 })

  const saving = review.save()
  // `save` loads the review again before posting. The draft's 4.5 is still the rating that was
  // passed to `load`, so it counts as unedited and gives way to the book's 5.
  server.call('GET /library/emma/review').refuse('not_found', 404)
  await flushPromises()
  expect(server.call('PUT /library/emma/review').body, 'with the newer rating from another device').toEqual({
    rating: 5, text: '', spoiler: false, moods: [], pace: null, drivenBy: null, visibility: 'friends', warnings: [],
  })
  // The response becomes the new draft, including its `id`. The second post below shows that this
  // extra field isn't sent back.
  server.call('PUT /library/emma/review').answer({ ...review.draft, id: 'r1' })
  await saving
  void review.save()
  server.call('GET /library/emma/review').answer(review.draft)
  await flushPromises()
  expect(server.call('PUT /library/emma/review').body).not.toHaveProperty('id')
})

test('late responses never show the review of another book', async () => {
  const { server, review } = await openReview()
  const emma = review.load('emma', null)
  expect(review.draft, 'the previous book\'s draft is cleared').toEqual(emptyReviewDraft())
  // Returns at once because `loaded` is still false, so awaiting it doesn't block although the
  // request for the review is pending.
  await review.save()
  expect(server.names(), 'nothing is posted before the posted review has loaded').not.toContain('PUT /library/emma/review')

  const dracula = review.load('dracula', 3)
  server.call('GET /library/dracula/review').refuse('not_found', 404)
  await dracula
  // This answer comes after the other book was opened. `load` compares its id with the open book
  // after waiting, and leaves the draft with rating 3 alone.
  server.call('GET /library/emma/review').answer({ ...postedReview, text: 'Match-making.' })
  await emma
  expect(review.draft).toEqual({ ...emptyReviewDraft(), rating: 3 })
})

test('loads the review again on the next visit after a failure', async () => {
  const server = fakeServer()
  const review = useReviewStore()
  const failing = review.load('heights', 4)
  server.call('GET /library/heights/review').dropConnection()
  await expect(failing).rejects.toMatchObject({ code: 'offline' })
  // `load` returns early only if `loaded` is true, so a failed load must leave it false for the
  // next visit to send a request.
  expect(review.loaded).toBe(false)

  const loading = review.load('heights', 4)
  // A null `visibility` would overwrite the default when the review is spread over the empty
  // draft, so `toDraft` replaces it separately.
  server.call('GET /library/heights/review').answer({ ...postedReview, visibility: null })
  await loading
  expect(review).toMatchObject({ loaded: true, draft: { text: 'Moors.', visibility: 'friends' } })
})

test('keeps an unposted draft, but updates its rating', async () => {
  const { server, review } = await openReview()
  review.setText('Moors, and more.')
  await review.load('heights', 4)
  expect(review.draft).toMatchObject({ text: 'Moors, and more.', rating: 4 })
  await review.load('heights', 2.5)
  expect(review.draft.rating, 'the book was rated elsewhere').toBe(2.5)
  // The draft's 5 now differs from the known book rating of 2.5. Loading with 2.5 again is no
  // change of the book's rating, so the reader's 5 stays.
  review.setRating(5)
  await review.load('heights', 2.5)
  expect(review.draft.rating).toBe(5)
  expect(server.calls).toHaveLength(1)
})

test('the rating in a loaded review doesn\'t replace the book\'s newer one', async () => {
  fakeServer({ 'GET /library/heights/review': postedReview })
  const review = useReviewStore()
  // The passed 2.5 is noted before the request starts, and is preferred to the 4 in the response.
  await review.load('heights', 2.5)
  expect(review.draft).toMatchObject({ text: 'Moors.', rating: 2.5 })
})

test('keeps changes that are made while the review is being posted', async () => {
  const { server, review } = await openReview()
  const saving = review.save()
  // Waits until the merge is done and the PUT is pending. An edit made earlier would become part
  // of the posted review instead.
  await flushPromises()
  // Every edit creates a new draft object, so the store notices after the response that the draft
  // is no longer the one it sent, and doesn't replace it.
  review.setText('Moors, still.')
  server.call('PUT /library/heights/review').answer(postedReview)
  await saving
  expect(review).toMatchObject({ saving: false, draft: { text: 'Moors, still.' } })

  const failing = review.save()
  await flushPromises()
  server.call('PUT /library/heights/review').refuse('text_too_long')
  await expect(failing).rejects.toMatchObject({ code: 'text_too_long' })
  expect(review).toMatchObject({ saving: false, draft: { text: 'Moors, still.' } })
})

test('merges changes from another device into the draft, except for fields changed here', async () => {
  const { server, review } = await start('dee', postedReview)
  const library = useLibraryStore()
  library.remember({ id: 'heights', status: 'read', rating: 4, book: { id: 'work' } } as UserBook)
  // Plays the other device: the changed rule is what the next load returns, and the event makes
  // the open review load it.
  const postElsewhere = async (fields: Partial<BookReview>) => {
    server.rules['GET /library/heights/review'] = { ...postedReview, ...fields }
    void refetchNeeded.trigger()
    await flushPromises()
  }
  await postElsewhere({ text: 'Newer.', rating: 5 })
  // The draft was unedited, so the newer text simply replaces it and there is no merged text to
  // point out.
  expect(review).toMatchObject({ draft: { text: 'Newer.', rating: 5 }, hasUnseenText: false })
  expect(library.books.get('heights')?.rating, 'otherwise, the old rating would return to the draft').toBe(5)
  review.setText('Mine.')
  review.toggleMood('dark')
  const newest = { text: 'Newest.', rating: 2, visibility: 'private' } as const
  // Text and mood were edited here, rating and visibility weren't. The texts are therefore joined,
  // the mood stays, and the other two fields take the newer values.
  await postElsewhere(newest)
  const merged = { text: 'Mine.\n\nNewest.', moods: ['dark'], rating: 2, visibility: 'private' }
  expect(review.draft).toMatchObject(merged)
  // The merged draft was stored together with the newest posted review as its base, so the restart
  // finds nothing new and doesn't append "Newest." again.
  expect((await start('dee', { ...postedReview, ...newest }, 'heights', 2)).review.draft).toMatchObject(merged)
})

test('a changed review keeps its length when another device posts a shorter one', async () => {
  const { server, review } = await start('eve', { ...postedReview, text: 'a'.repeat(1001) })
  expect(review.maxTextLength).toBe(50_000)
  review.setText('b'.repeat(1200))
  server.rules['GET /library/heights/review'] = { ...postedReview, text: 'Shorter.' }
  void refetchNeeded.trigger()
  await flushPromises()
  // The limit follows the posted text and drops to 1000, but the draft isn't cut: 1200 characters,
  // two line breaks and the 8 of "Shorter." make 1210.
  expect([review.maxTextLength, review.draft.text.length]).toEqual([1000, 1210])
})

test('posts a review only after merging changes from another device', async () => {
  const { server, review } = await openReview()
  // Without the rule, each load waits for `loadNewer`, so the test decides when a queued step may
  // continue.
  delete server.rules['GET /library/heights/review']
  const posts = () => server.names().filter(name => name.startsWith('PUT'))
  const loadNewer = async (fields: Partial<BookReview>) => {
    server.call('GET /library/heights/review').answer({ ...postedReview, ...fields })
    await flushPromises()
  }

  review.setRating(5)
  // The refetch enters the queue before the post. The first answer below therefore belongs to the
  // refetch, and the second to the post's own merge.
  void refetchNeeded.trigger()
  const saving = review.save()
  expect([review.saving, posts()]).toEqual([true, []])
  await loadNewer({ text: 'Newer.', visibility: 'everyone' })
  await loadNewer({ text: 'Newest.', visibility: 'private' })
  const body = { rating: 5, text: 'Newest.', visibility: 'private' } as const
  expect(server.call('PUT /library/heights/review').body).toMatchObject(body)

  void refetchNeeded.trigger()
  expect(server.names().at(-1), 'no load starts before the post is finished').toMatch('PUT')
  server.call('PUT /library/heights/review').answer(review.draft)
  await saving
  await loadNewer(body)
  // Unlike a refetch, a post doesn't ignore a failed merge. It rejects before any PUT, because it
  // could otherwise overwrite a newer review.
  const failing = review.save()
  server.call('GET /library/heights/review').dropConnection()
  await expect(failing).rejects.toMatchObject({ code: 'offline' })
  expect(posts()).toHaveLength(1)
})

test('merges changes from another device into a post even if another book has been opened meanwhile', async () => {
  const { server, review } = await openReview()
  review.setRating(5)
  delete server.rules['GET /library/heights/review']
  void review.save()
  // Opening another book clears the draft while the merge is waiting. The post then continues with
  // the review as it was at the press, including the rating of 5.
  void review.load('emma', null)
  server.call('GET /library/heights/review').answer({ ...postedReview, visibility: 'private' })
  await flushPromises()
  expect(server.call('PUT /library/heights/review').body).toMatchObject({ text: 'Moors.', rating: 5, visibility: 'private' })
})

test('posts a correction that the keyboard makes after "Post" is pressed', async () => {
  const { server, review } = await openReview()
  review.setText('Mien.')
  const saving = review.save()
  // The merge reads the draft only after its load has finished. As the book is still open, the
  // post contains this text and not the one at the press.
  review.setText('Mine.')
  await flushPromises()
  expect(server.call('PUT /library/heights/review').body).toMatchObject({ text: 'Mine.' })
  server.call('PUT /library/heights/review').dropConnection()
  await expect(saving).rejects.toMatchObject({ code: 'offline' })

  // The server has received "Mine." although its response was lost. The store remembers that text
  // as sent, so it isn't mistaken for another device's and appended to "Mine, too."
  server.rules['GET /library/heights/review'] = { ...postedReview, text: 'Mine.' }
  review.setText('Mine, to.')
  void review.save()
  review.setText('Mine, too.')
  await flushPromises()
  expect(server.call('PUT /library/heights/review').body, 'after a lost response').toMatchObject({ text: 'Mine, too.' })
})

test.for([
  ['the reader types before pressing "Post"', 'Mine.', false],
  ['the reader only types after pressing "Post"', 'Moors.', false],
  ['a pending refetch merges it', 'Moors.', true],
] as const)('shows a merged text before posting it if %s', async ([, textAtPress, isRefetchPending]) => {
  const { server, review } = await openReview()
  review.setText(textAtPress)
  server.rules['GET /library/heights/review'] = { ...postedReview, text: 'Newer.' }
  // This refetch joins the texts first, so the post's own merge finds no further change. Only the
  // mark that the refetch leaves after the press stops the post.
  if (isRefetchPending) void refetchNeeded.trigger()
  const saving = review.save()
  review.setText('Mine.')
  expect(await saving).toBeUndefined()
  expect(review.draft.text).toBe('Mine.\n\nNewer.')
  expect(useUiStore().toasts).toMatchObject([{ key: 'review.changedElsewhere' }])

  // The second press clears the mark. "Newer." is already the known posted text, so nothing is
  // merged again and the joined text goes out.
  void review.save()
  await flushPromises()
  expect(server.call('PUT /library/heights/review').body).toMatchObject({ text: 'Mine.\n\nNewer.' })
})

test.for([
  ['doesn\'t repeat a text that was posted although the response got lost', 'Mien.', 'Mine.'],
  ['keeps a text whose post got lost before another device posted', 'Newer.', 'Mine.\n\nNewer.'],
] as const)('%s', async ([, text, expected]) => {
  const { server, review } = await start('hal', postedReview)
  review.setText('Mien.')
  const saving = review.save()
  await flushPromises()
  server.call('PUT /library/heights/review').dropConnection()
  await expect(saving).rejects.toMatchObject({ code: 'offline' })
  review.setText('Mine.')

  // "Mien." equals the text that was sent, so the later "Mine." replaces it. "Newer." was never
  // sent from here, so both texts are kept.
  expect((await start('hal', { ...postedReview, text })).review.draft.text, 'after a restart').toBe(expected)
  // The store from before the restart also reacts. It still has the sent text in memory, and must
  // reach the same result as the one that read it from storage.
  void refetchNeeded.trigger()
  await flushPromises()
  expect(review.draft.text, 'in the open app').toBe(expected)
})

test('clears the review when the reader changes', async () => {
  const { review } = await openReview()
  void review.save()
  // The PUT is never answered, so `saving` can't be reset by the end of the post. The listener has
  // to do it.
  await readerChanged.trigger()
  await flushPromises()
  expect(review.$state)
    .toEqual({ userBookId: null, draft: emptyReviewDraft(), loaded: false, saving: false, hasUnseenText: false })
})

/** Opens a review in a restarted app. */
async function start(readerId: string, postedReview: BookReview, book = 'heights', rating = 4) {
  // A new Pinia loses everything in memory while local storage remains, as after a restart. The
  // reader must be set before `load`, which looks up the stored draft by the reader's id.
  setActivePinia(createPinia())
  useAuthStore().me = { id: readerId } as CurrentUser
  const server = fakeServer({ [`GET /library/${book}/review`]: postedReview })
  const review = useReviewStore()
  // A stored rating is restored only if the book's rating is the same as when the draft was
  // stored, so `rating` has to match in tests that expect it back.
  await review.load(book, rating)
  return { server, review }
}

test('restores an unposted draft for its reader until it is posted', async () => {
  const { review } = await start('ada', postedReview)
  review.setText('Moors, and more.')
  review.setRating(5)

  const other = await start('bo', postedReview)
  expect(other.review.draft).toMatchObject({ text: 'Moors.', rating: 4 })
  // Stores a second draft for the same book, which must not replace the first reader's.
  other.review.setText('Moors!')
  const back = await start('ada', postedReview)
  expect(back.review.draft).toMatchObject({ text: 'Moors, and more.', rating: 5 })

  const saving = back.review.save()
  await flushPromises()
  back.server.call('PUT /library/heights/review').answer(back.review.draft)
  await saving
  expect((await start('ada', postedReview)).review.draft.text, 'the draft is removed after posting').toBe('Moors.')
})

test.for([
  ['keeps a correction made before the review is sent', false, 'Mine.'],
  ['keeps a correction that is finished while the review is being sent', true, 'Mine.'],
  ['stores no older draft after a post', false, undefined],
] as const)('%s if the reader opens another book immediately', async ([, isFinishedLate, correction]) => {
  const { server, review } = await start('ivy', postedReview)
  review.setText('Mien.')
  await review.load('heights', 2) // The stored draft keeps the former rating.
  server.rules['GET /library/heights/review'] = { ...postedReview, rating: 2, visibility: 'private' }
  const saving = review.save()
  if (isFinishedLate) {
    review.setText('Mine')
    // The flush sends "Mine" while the book is still open, so the final "Mine." counts as an edit
    // after the sent draft. Without it, the post uses "Mien." from the press.
    await flushPromises()
  }
  if (correction) review.setText(correction)
  void review.load('emma', null)
  await flushPromises()
  const request = server.call('PUT /library/heights/review')
  const posted = request.body as BookReview
  expect(posted).toMatchObject({ text: isFinishedLate ? 'Mine' : 'Mien.', rating: 2, visibility: 'private' })
  request.answer(posted)
  await saving

  // Without a correction, the closed draft equals the one at the press. Merging it with the
  // response gives the posted review, so nothing is stored.
  expect(findUnsentReview('ivy', 'heights')?.draft.text).toBe(correction)
  const reopened = await start('ivy', posted, 'heights', 2)
  expect(reopened.review.draft).toEqual({ ...posted, text: correction ?? 'Mien.' })
})

test('merges an unposted draft with the posted text at each restart, without restoring deleted paragraphs', async () => {
  const restart = async (text: string) => (await start('flo', { ...postedReview, text })).review
  const review = await restart('Moors.')
  review.setText('Moors.\n\nMine.')
  // "Moors." was unchanged here and is gone from the posted text, so it is dropped. The reader's
  // own paragraph comes before the newer ones.
  expect((await restart('Moors!\n\nHeath.')).draft.text).toBe('Mine.\n\nMoors!\n\nHeath.')
  // The previous restart stored "Moors!" as part of the posted text. It is missing now, which
  // shows that it was deleted elsewhere and not written here.
  const merged = await restart('Heath.')
  expect(merged.draft.text, 'deleted on another device').toBe('Mine.\n\nHeath.')
  merged.setText('Mine.')
  expect((await restart('Heath.')).draft.text, 'deleted on this device').toBe('Mine.')
  // This restart records "Mine." as posted. When the next one no longer finds it, the paragraph
  // counts as deleted and not as unposted.
  await restart('Mine.\n\nHeath.')
  expect((await restart('Heath.')).draft.text, 'posted and deleted on another device').toBe('Heath.')
})

test('stores an unposted draft for each book, including one from an older app version', async () => {
  const draft = { ...postedReview, text: 'From an older app.' }
  // This key names only the reader, and the book is found in the value. Opening and editing
  // another book first must not lose this draft.
  localStorage.setItem('ruvo.unsentReview.cy', JSON.stringify({ userBookId: 'heights', draft, saved: postedReview, bookRating: 4 }))
  const emma = await start('cy', postedReview, 'emma')
  emma.review.setText('Match-making.')
  const dracula = await start('cy', postedReview, 'dracula')
  dracula.review.setRating(1)
  const saving = dracula.review.save()
  await flushPromises()
  // Posting removes only this book's stored draft. The two others are checked below.
  dracula.server.call('PUT /library/dracula/review').answer({ ...postedReview, rating: 1 })
  await saving

  expect((await start('cy', postedReview, 'emma')).review.draft.text).toBe('Match-making.')
  expect((await start('cy', postedReview)).review.draft.text).toBe('From an older app.')
})

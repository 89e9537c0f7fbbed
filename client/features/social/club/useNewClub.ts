/*
 * Holds the form for founding a club and sends it. Choosing a book also sets the chapter count,
 * and creating the club leads on to its page.
 */
import { ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import type { Calls } from '@contract/calls'
import type { Book, Club } from '@contract/records'
import { call } from '@/core/call'
import { booksChanged } from '@/stores/events'
import { withIdempotencyKey } from '@/stores/withIdempotencyKey'
import { dayKey, mondayOnOrAfter } from '@/utils/dates/days'
import { defaultChapterCount } from '@/utils/social/sharedReads'
import { useFriendChoice } from '../useFriends'
import { useSocialAction } from '../useSocialAction'

export function useNewClub() {
  const router = useRouter()

  const name = ref('')
  const book = shallowRef<Book | null>(null)
  const chapterCount = ref(20)
  const chaptersPerWeek = ref(5)
  const visibility = ref<Club['visibility']>('private')
  const { friends, failed, load, chosenIds: chosenFriendIds, chosenPeople: invitedPeople } = useFriendChoice()

  function selectBook(selectedBook: Book) {
    book.value = selectedBook
    chapterCount.value = defaultChapterCount(selectedBook.pages)
  }

  // The wrapper supplies the `id`, which is why the type of the form data leaves it out.
  const sendNewClub = withIdempotencyKey((id, club: Omit<Calls['POST /social/clubs']['body'], 'id'>) =>
    call('POST /social/clubs', { body: { id, ...club } }))

  const { busy, run: create } = useSocialAction(async () => {
    // Read once, so that the start date and `today` in the request agree even if midnight passes
    // meanwhile.
    const today = dayKey()
    const club = await sendNewClub({
      name: name.value.trim(),
      bookId: book.value?.id ?? '',
      chapterCount: chapterCount.value,
      chaptersPerWeek: chaptersPerWeek.value,
      visibility: visibility.value,
      memberIds: chosenFriendIds.value,
      startsOn: mondayOnOrAfter(today),
      today,
    })
    // Not awaited, so opening the new club doesn't wait for whatever reloads the books.
    void booksChanged.trigger()
    // The callback below takes the id from this result. It replaces the form in the history, so
    // going back doesn't return to it.
    return club
  }, ({ id }) => router.replace(`/buddy/club/${id}`))

  return {
    name, book, selectBook, chapterCount, chaptersPerWeek, visibility, friends, failed, load, chosenFriendIds,
    invitedPeople, busy, create,
  }
}

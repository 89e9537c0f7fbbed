import { until } from '@vueuse/core'
import { computed, ref, shallowRef, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { Book, Day, Id } from '@contract/records'
import { call } from '@/core/call'
import { useTranslate } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useSharedReadsStore } from '@/stores/sharedReads'
import { useSocialStore } from '@/stores/social'
import { useUiStore } from '@/stores/ui'
import { firstQueryValue } from '@/utils/browser/query'
import { dayKey, mondayOnOrAfter } from '@/utils/dates/days'
import { useCurrentTime } from '@/utils/dates/useCurrentTime'
import { defaultChapterCount } from '@/utils/social/sharedReads'
import { joinNames } from '@/utils/texts/joinNames'
import { useChosenFriendIds, useFriends } from '../useFriends'
import { useSocialAction } from '../useSocialAction'

/** Form for a new buddy read. */
export function useBuddyPlan() {
  const { query } = useRoute()
  const router = useRouter()
  const { locale } = useTranslate()
  const ui = useUiStore()
  const social = useSocialStore()
  const groupReads = useSharedReadsStore()

  const book = shallowRef<Book | null>(null)
  const startsOn = ref<Day>(mondayOnOrAfter(dayKey()))
  // A form left open over midnight must not start in the past.
  watch(useCurrentTime(), () => { if (startsOn.value < dayKey()) startsOn.value = dayKey() })
  const chapterCount = ref(20)
  const chaptersPerWeek = ref(6)
  const paceEnabled = ref(true)
  const lockChapters = ref(true)

  function selectBook(chosen: Book) {
    book.value = chosen
    chapterCount.value = defaultChapterCount(chosen.pages)
  }

  const askedFriend = firstQueryValue(query.with)
  const chosen = useChosenFriendIds(askedFriend ? [askedFriend] : [])
  const toggle = (id: Id) => {
    chosen.value = chosen.value.includes(id) ? chosen.value.filter(other => other !== id) : [...chosen.value, id]
  }

  const isPickingBook = ref(false)
  const { friends, failed, load: loadFriends } = useFriends()
  const names = computed(() => {
    const people = (friends.value ?? []).map(({ person }) => person).filter(({ id }) => chosen.value.includes(id))
    return joinNames(people.map(({ displayName }) => displayName), locale.value)
  })

  const askedBook = firstQueryValue(query.book)
  async function takeAskedBook() {
    if (!askedBook || book.value) return
    try {
      const found = await call('GET /books/:id', { params: { id: askedBook } })
      if (!book.value) selectBook(found) // The reader may already have chosen another one.
    } catch (error) {
      social.error(error)
    }
  }
  void takeAskedBook()
  useAutoRefetch(takeAskedBook)
  if (!askedBook) void until(() => !!friends.value).toBe(true).then(() => { isPickingBook.value = !book.value })

  /** Loads what failed before. */
  const load = () => Promise.all([loadFriends(), takeAskedBook()])

  const { busy, run: invite } = useSocialAction(async () => groupReads.start({
    bookId: book.value?.id ?? '',
    friendIds: chosen.value,
    startsOn: startsOn.value,
    chapterCount: chapterCount.value,
    paceEnabled: paceEnabled.value,
    chaptersPerWeek: chaptersPerWeek.value,
    lockChapters: lockChapters.value,
    today: dayKey(),
  }), ({ id }) => {
    ui.toast('social.g5.invited', 'info', { names: names.value })
    return router.replace(`/buddy/read/${id}`)
  })

  return {
    book, selectBook, isPickingBook, friends, failed, load, chosen, toggle, names, startsOn, chapterCount,
    chaptersPerWeek,
    paceEnabled, lockChapters, busy, invite,
  }
}

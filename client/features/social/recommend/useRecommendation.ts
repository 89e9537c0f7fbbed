import { until } from '@vueuse/core'
import { computed, ref, shallowRef } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { Book, BookDetail } from '@contract/records'
import { call } from '@/core/call'
import { latestOnly } from '@/core/latest'
import { useTranslate } from '@/i18n'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useSocialStore } from '@/stores/social'
import { useUiStore } from '@/stores/ui'
import { firstQueryValue } from '@/utils/browser/query'
import { joinNames } from '@/utils/texts/joinNames'
import { useChosenFriendIds, useFriends } from '../useFriends'
import { useSocialAction } from '../useSocialAction'

/** Form for recommending a book to friends. */
export function useRecommendation() {
  const { query } = useRoute()
  const { locale } = useTranslate()
  const router = useRouter()
  const social = useSocialStore()
  const ui = useUiStore()
  const { friends, failed, load: loadFriends } = useFriends()

  const book = shallowRef<BookDetail | null>(null)
  const isPickingBook = ref(false)
  const askedFriend = firstQueryValue(query.to)
  const chosen = useChosenFriendIds(askedFriend ? [askedFriend] : [])
  const message = ref('')
  const together = ref(true)

  const startCall = latestOnly()
  async function choose({ id }: Pick<Book, 'id'>) {
    const isNewest = startCall()
    try {
      const detail = await call('GET /books/:id', { params: { id } })
      if (isNewest()) book.value = detail
    } catch (error) {
      if (isNewest()) social.error(error)
    }
  }
  const askedBook = firstQueryValue(query.book)
  const chooseAsked = async () => { if (askedBook && !book.value) await choose({ id: askedBook }) }
  void chooseAsked()
  useAutoRefetch(chooseAsked)
  if (!askedBook) void until(() => !!friends.value).toBe(true).then(() => { isPickingBook.value = true })

  /** Loads the friends and the book of the address. Also retries them after a failure. */
  const load = () => Promise.all([loadFriends(), chooseAsked()])

  const names = computed(() => {
    const people = friends.value?.map(({ person }) => person).filter(({ id }) => chosen.value.includes(id)) ?? []
    return joinNames(people.map(({ displayName }) => displayName), locale.value)
  })

  const { busy, run: send } = useSocialAction(async () => {
    if (!book.value) return
    await call('POST /social/recommendations', {
      body: { bookId: book.value.id, to: chosen.value, message: message.value.trim(), suggestBuddy: together.value },
    })
  }, () => {
    ui.toast('social.g4.sent', 'info', { names: names.value })
    return router.replace('/buddy')
  })

  return { friends, failed, load, book, isPickingBook, choose, chosen, message, together, names, busy, send }
}

/*
 * The mood in the URL selects one page from the discover store, and everything shown is computed
 * from that page. Dismissing a tip in the store shrinks the filtered lists, and a watcher then
 * fetches more tips when few are left. Changing the mood or closing the reasons goes through the
 * URL query, so the route stays the source that the watchers react to.
 */
import { computed, onMounted, ref, watch, type Ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { Book, DiscoverPage, DiscoverTip, Id } from '@contract/records'
import { useSeason } from '@/components/composables/useSeason'
import { ignoreApiError } from '@/core/logErrors'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useDiscoverStore, type MoodChoice } from '@/stores/discover'
import { useUiStore } from '@/stores/ui'
import type { RouteQuery } from '@/utils/browser/query'
import { useDiscoverMood } from '../useDiscoverMood'

/** New tips are loaded if fewer than this many are left. */
const minTips = 3
const maxShelfTips = 10
const maxFriendTips = 3

/** Loads the tips for the mood in the URL, without dismissed ones. */
export function useDiscoverPage() {
  const ui = useUiStore()
  const discover = useDiscoverStore()
  const { mood, linkWithMood } = useDiscoverMood()
  const season = useSeason()
  const updateQuery = useQueryUpdate()

  const page = computed(() => discover.pages[mood.value] ?? null)
  // An error counts only while there is no page for the mood, so a failed reload keeps the tips on
  // screen.
  const failed = computed(() => !page.value && !!discover.failed[mood.value])
  const load = () => discover.load(mood.value, season.value).catch(ui.apiError)
  // Unlike load, this passes errors on, so the caller decides how to handle them.
  const refetch = () => discover.fetch(mood.value, season.value)
  onMounted(load)
  watch(mood, load)
  useAutoRefetch(refetch)

  const tips = useVisibleTips(page)
  watch(() => tips.value.forYou.length, visibleCount => {
    const loadedCount = page.value?.forYou.length ?? 0
    // With 10 loaded tips and 8 dismissed, 2 are left and new ones are fetched. If only 2 were
    // loaded and none is dismissed, 2 < 2 is false, which avoids a pointless request.
    const hasDismissedMost = visibleCount < minTips && visibleCount < loadedCount
    if (hasDismissedMost) refetch().catch(ignoreApiError)
  })
  // Also true before the page has loaded, because a missing page gives empty lists.
  const isEmpty = computed(() =>
    !page.value?.bestsellers && Object.values(tips.value).every(({ length }) => length === 0))

  const setMood = (mood: MoodChoice) => updateQuery({ mood: mood || undefined })

  return { mood, linkWithMood, season, page, failed, load, tips, isEmpty, setMood, ...useWhyBook(page) }
}

function useVisibleTips(page: Ref<DiscoverPage | null>) {
  const discover = useDiscoverStore()
  // Filtering comes before the callers' slice, so later tips fill the gaps: of 14 shelf tips with
  // 3 dismissed, 10 are still shown.
  const withoutDismissed = (tips: readonly DiscoverTip[] = []) =>
    tips.filter(({ book }) => discover.canSuggest(book.id))
  return computed(() => ({
    forYou: withoutDismissed(page.value?.forYou),
    fromShelf: withoutDismissed(page.value?.fromShelf).slice(0, maxShelfTips),
    similar: withoutDismissed(page.value?.similar?.tips),
    friends: withoutDismissed(page.value?.friends).slice(0, maxFriendTips),
    season: withoutDismissed(page.value?.season.tips),
  }))
}

/** Book whose recommendation reasons are shown. The URL query can select it, too. */
function useWhyBook(page: Ref<DiscoverPage | null>) {
  const route = useRoute()
  const updateQuery = useQueryUpdate()
  const whyBook = ref<Book | null>(null)

  function closeWhy() {
    whyBook.value = null
    // If the id stayed in the query, the next change of the page would open the book again.
    if (route.query.why) void updateQuery({ why: undefined })
  }

  watch([() => route.query.why, page], ([requestedId, loadedPage]) => {
    // A repeated query key arrives as an array and is ignored. A book that is already open stays
    // when the page is reloaded.
    if (typeof requestedId !== 'string' || !loadedPage || whyBook.value) return
    whyBook.value = findRecommendedBook(loadedPage, requestedId)
  }, { immediate: true })

  return { whyBook, closeWhy }
}

/** Returns a function that changes some keys of the URL query. */
function useQueryUpdate() {
  const route = useRoute()
  const router = useRouter()
  return (changes: RouteQuery) => router.replace({ query: { ...route.query, ...changes } })
}

function findRecommendedBook(page: DiscoverPage, id: Id): Book | null {
  const bestsellers = page.bestsellers?.lists.flatMap(({ books }) => books) ?? []
  const similar = page.similar?.tips ?? []
  const allTips = [
    ...page.forYou, ...page.fromShelf, ...similar, ...page.friends, ...bestsellers, ...page.season.tips,
  ]
  return allTips.find(({ book }) => book.id === id)?.book ?? null
}

import { computed, onMounted, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { Book, DiscoverTip } from '@contract/records'
import { useSeason } from '@/components/composables/useSeason'
import { ignoreApiError } from '@/core/logErrors'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useDiscoverStore, type MoodChoice } from '@/stores/discover'
import { useUiStore } from '@/stores/ui'
import { buildQuery, type RouteQuery } from '@/utils/browser/query'
import { useDiscoverMood } from '../useDiscoverMood'

/** Loads the tips for the mood in the address, without dismissed ones. */
export function useDiscoverPage() {
  const route = useRoute()
  const router = useRouter()
  const ui = useUiStore()
  const discover = useDiscoverStore()
  const { mood, withMood } = useDiscoverMood()
  const season = useSeason()

  const page = computed(() => discover.pages[mood.value] ?? null)
  const failed = computed(() => !page.value && !!discover.failed[mood.value])
  const load = () => discover.load(mood.value, season.value).catch(ui.apiError)
  onMounted(load)
  watch(mood, load)
  useAutoRefetch(() => discover.fetch(mood.value, season.value))

  const visible = (tips: readonly DiscoverTip[] = []) => tips.filter(({ book }) => discover.canSuggest(book.id))
  const tips = computed(() => ({
    forYou: visible(page.value?.forYou),
    fromShelf: visible(page.value?.fromShelf).slice(0, 10),
    similar: visible(page.value?.similar?.tips),
    friends: visible(page.value?.friends).slice(0, 3),
    season: visible(page.value?.season.tips),
  }))
  // Load new tips when most have been dismissed.
  watch(() => tips.value.forYou.length, left => {
    const loadedCount = page.value?.forYou.length ?? 0
    if (left < 3 && left < loadedCount) discover.fetch(mood.value, season.value).catch(ignoreApiError)
  })
  const isEmpty = computed(() =>
    !page.value?.bestsellers && Object.values(tips.value).every(({ length }) => length === 0))

  const replaceQuery = (changes: RouteQuery) =>
    router.replace({ query: { ...route.query, ...changes } })
  const setMood = (mood: MoodChoice) => replaceQuery({ mood: buildQuery({ mood }).mood })

  /** Book whose reasons are shown. The address can select one, too. */
  const whyBook = ref<Book | null>(null)
  function closeWhy() {
    whyBook.value = null
    if (route.query.why) void replaceQuery({ why: undefined })
  }
  watch([() => route.query.why, page], ([why, known]) => {
    if (typeof why !== 'string' || !known || whyBook.value) return
    const everywhere = [
      known.forYou, known.fromShelf, known.similar?.tips, known.friends,
      ...known.bestsellers?.lists.map(({ books }) => books) ?? [], known.season.tips,
    ].flatMap((found): readonly DiscoverTip[] => found ?? [])
    whyBook.value = everywhere.find(({ book }) => book.id === why)?.book ?? null
  }, { immediate: true })

  return { mood, withMood, season, page, failed, load, tips, isEmpty, setMood, whyBook, closeWhy }
}

import { computed, ref } from 'vue'
import type { BestsellerLists } from '@contract/records'
import { useTipTexts } from './useTipTexts'

/** Bestseller lists by genre, the selected one, and their common title. */
export function useGenreLists(lists: () => BestsellerLists['lists'], first = '') {
  const { t, genreName } = useTipTexts()
  const chosen = ref(first)
  const shown = computed(() => lists().find(({ genre }) => (genre ?? '') === chosen.value) ?? lists()[0])
  const genre = computed<string>({
    get: () => shown.value?.genre ?? '',
    set: genre => { chosen.value = genre },
  })
  const title = computed(() => {
    const [only, ...others] = lists()
    return only?.genre && !others.length
      ? t('discover.bestsellers.titleIn', { genre: genreName(only.genre) })
      : t('discover.bestsellers.title')
  })

  return { shown, genre, title }
}

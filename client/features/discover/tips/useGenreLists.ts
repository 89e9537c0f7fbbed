import { computed, ref } from 'vue'
import type { BestsellerLists } from '@contract/records'
import { useTipTexts } from './useTipTexts'

/** Selects one of the bestseller lists by its genre. The genre of the general list is an empty string. */
export function useGenreLists(lists: () => BestsellerLists['lists'], initialGenre = '') {
  const { t, genreName } = useTipTexts()
  const requestedGenre = ref(initialGenre)
  const shownList = computed(() => {
    const requestedList = lists().find(({ genre }) => (genre ?? '') === requestedGenre.value)
    return requestedList ?? lists()[0]
  })
  const genre = computed<string>({
    get: () => shownList.value?.genre ?? '',
    set: selectedGenre => { requestedGenre.value = selectedGenre },
  })
  const title = computed(() => {
    const onlyGenre = lists().length === 1 ? lists()[0]?.genre : null
    return onlyGenre
      ? t('discover.bestsellers.titleIn', { genre: genreName(onlyGenre) })
      : t('discover.bestsellers.title')
  })

  return { shownList, genre, title }
}

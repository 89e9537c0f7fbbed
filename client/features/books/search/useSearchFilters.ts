import { storeToRefs } from 'pinia'
import { computed, onBeforeUnmount, ref } from 'vue'
import type { Genre } from '@contract/keys'
import { useTranslate } from '@/i18n'
import { useSearchStore } from '@/stores/search'

/** Filters by genre and language. The results are updated when the sheet closes. */
export function useSearchFilters(searchAgain: () => void) {
  const { t } = useTranslate()
  const { genre, langs } = storeToRefs(useSearchStore())
  const choosing = ref<'genre' | 'languages' | null>(null)

  const genreLabel = computed(() => t(genre.value ? `onboarding.genres.names.${genre.value}` : 'search.genre'))

  const languagesLabel = computed(() => {
    const codes = langs.value.map(code => code.toUpperCase())
    const last = codes.pop()
    if (!last) return t('find.langTitle')
    return t('find.langChip', { list: codes.length ? t('find.and', { a: codes.join(', '), b: last }) : last })
  })

  function chooseGenre(chosen: Genre | null) {
    choosing.value = null
    genre.value = chosen
    searchAgain()
  }

  function closeLanguages() {
    if (choosing.value !== 'languages') return
    choosing.value = null
    searchAgain()
  }
  onBeforeUnmount(closeLanguages)

  return { genre, langs, choosing, genreLabel, languagesLabel, chooseGenre, closeLanguages }
}

import { storeToRefs } from 'pinia'
import { computed, onBeforeUnmount, ref } from 'vue'
import type { Genre } from '@contract/keys'
import { useTranslate } from '@/i18n'
import { useSearchStore } from '@/stores/search'

/** Filters by genre and language. The results are updated when the sheet closes. */
export function useSearchFilters(searchAgain: () => void) {
  const { t } = useTranslate()
  const { genre, langs } = storeToRefs(useSearchStore())
  const openSheet = ref<'genre' | 'languages' | null>(null)

  const genreLabel = computed(() => t(genre.value ? `onboarding.genres.names.${genre.value}` : 'search.genre'))

  const languagesLabel = computed(() => {
    const codes = langs.value.map(code => code.toUpperCase())
    const lastCode = codes.pop()
    if (!lastCode) return t('find.langTitle')
    const languageList = codes.length ? t('find.and', { a: codes.join(', '), b: lastCode }) : lastCode
    return t('find.langChip', { list: languageList })
  })

  function chooseGenre(chosenGenre: Genre | null) {
    openSheet.value = null
    genre.value = chosenGenre
    searchAgain()
  }

  function applyLanguages() {
    if (openSheet.value !== 'languages') return
    openSheet.value = null
    searchAgain()
  }
  onBeforeUnmount(applyLanguages)

  return { genre, langs, openSheet, genreLabel, languagesLabel, chooseGenre, applyLanguages }
}

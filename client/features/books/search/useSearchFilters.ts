/*
 * Reads and writes the genre and languages in the search store, and adds the open sheet and the
 * button labels. Choosing a genre searches at once, whereas changed languages are searched when
 * their sheet closes.
 */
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

  const languagesLabel = computed(() =>
    langs.value.length ? t('find.langChip', { list: languageList(langs.value) }) : t('find.langTitle'))

  // For en, nl and de, a is "EN, NL" and b is "DE". A single language is returned alone, without
  // the joining text.
  function languageList(languages: readonly string[]): string {
    const codes = languages.map(language => language.toUpperCase())
    const [firstCodes, lastCode = ''] = [codes.slice(0, -1), codes.at(-1)]
    return firstCodes.length ? t('find.and', { a: firstCodes.join(', '), b: lastCode }) : lastCode
  }

  function chooseGenre(chosenGenre: Genre | null) {
    openSheet.value = null
    genre.value = chosenGenre
    searchAgain()
  }

  function closeLanguagesAndSearch() {
    // Without this check, leaving the page would start a search even if the languages sheet wasn't
    // open.
    if (openSheet.value !== 'languages') return
    openSheet.value = null
    searchAgain()
  }
  // Leaving the page with the sheet open counts as closing it, so the chosen languages still lead
  // to a search.
  onBeforeUnmount(closeLanguagesAndSearch)

  return { genre, langs, openSheet, genreLabel, languagesLabel, chooseGenre, closeLanguagesAndSearch }
}

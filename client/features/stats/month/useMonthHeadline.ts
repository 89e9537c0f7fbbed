import { computed } from 'vue'
import type { MonthStats } from '@contract/records'
import { monthHeadline } from '@/utils/stats/figures'
import { capitalizeFirst } from '@/utils/texts/capitals'
import { useStatsFormat } from '../useStatsFormat'

/** Sums up a month in one or two sentences: its main genre and the number of books. */
export function useMonthHeadline(stats: () => Pick<MonthStats, 'totals' | 'genres' | 'fastest'>) {
  const { t, te: hasText, locale, word: numberAsWord } = useStatsFormat()

  return computed(() => {
    const { totals, genres, fastest } = stats()
    const { genre, books, fastDays } = monthHeadline(totals.books, genres, fastest?.days)
    const genreKey = `stats.hero.genre.${genre}`

    return [
      // A genre that was added to the server after this version of the app has no sentence.
      genre && hasText(genreKey) ? t(genreKey) : '',
      capitalizeFirst(booksSentence(books, fastDays), locale.value),
    ].filter(Boolean)
  })

  function booksSentence(books: number, fastDays: number | null): string {
    if (books === 0) return t('stats.hero.none')
    if (books === 1) return t('stats.hero.one')
    if (fastDays) return t('stats.hero.manyFast', { n: numberAsWord(books), d: numberAsWord(fastDays) }, fastDays)
    return t('stats.hero.many', { n: numberAsWord(books) })
  }
}

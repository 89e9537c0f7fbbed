/*
 * Binds the formatters for numbers, dates, names and lists to the current language. The functions
 * read the locale when they are called, so a template or computed value that uses them updates
 * after a switch of language.
 */
import { computed } from 'vue'
import type { Day, Month } from '@contract/records'
import { useTranslate } from '@/i18n'
import { formatShortDate, monthNames, monthTitle as monthTitleIn } from '@/utils/dates/dateTexts'
import { parseDayKey } from '@/utils/dates/days'
import { joinNames } from '@/utils/texts/joinNames'
import { formatNumber, formatPercent } from '@/utils/texts/numbers'

/** Formats figures, months and genres in the reader's language. */
export function useStatsFormat() {
  const { t, te, locale } = useTranslate()

  // The minimum and maximum are equal, so the number of decimals is fixed: in English, 4 with one
  // decimal becomes "4.0".
  const formatFigure = (n: number, decimals = 0) =>
    formatNumber(n, locale.value, { minimumFractionDigits: decimals, maximumFractionDigits: decimals })

  const percentText = (n: number) => formatPercent(n, locale.value)

  // `te` looks only at the current language, so a text that exists just in English gives the
  // fallback here, although `t` would return the English text.
  const translateOr = (key: string, fallback: string) => te(key) ? t(key) : fallback
  const genreName = (key: string) =>
    key === 'other' ? t('stats.other') : translateOr(`onboarding.genres.names.${key}`, key)
  const formatName = (key: string) => translateOr(`stats.format.${key}`, key)

  const monthTitle = (month: Month) => monthTitleIn(month, locale.value)
  const monthInitials = computed(() => monthNames(locale.value, 'narrow'))
  /** Short name of a month from 1 to 12. */
  const monthShort = (month: number) => monthNames(locale.value, 'short')[month - 1]?.replace('.', '') ?? ''
  // Months count from 1 but the names from 0, so 3 reads index 2. A number outside 1 to 12 gives
  // an empty text.
  const monthLong = (month: number) => monthNames(locale.value, 'long')[month - 1] ?? ''

  const joinTexts = (texts: readonly string[]) => joinNames(texts, locale.value)

  const formatDay = (date: Day, withYear = true) => formatShortDate(parseDayKey(date), locale.value, withYear)
  /** Formats a period. Its text can wrap between the two dates, but not within a date. */
  const formatPeriod = (from: Day, to: Day) => {
    // Both days start with a year of four digits. If these match, only the last date shows the
    // year.
    const isSameYear = from.slice(0, 4) === to.slice(0, 4)
    const dates = [formatDay(from, !isSameYear), formatDay(to)]
    return dates.map(date => date.replaceAll(' ', '\u00A0')).join(' – ')
  }

  /** Writes a small number as a word. */
  const numberAsWord = (n: number) => t('stats.words').split(',')[n] ?? formatFigure(n)

  return {
    t, te, locale, monthTitle, monthInitials, monthShort, monthLong,
    num: formatFigure, percent: percentText, genre: genreName, format: formatName, list: joinTexts,
    day: formatDay, period: formatPeriod, word: numberAsWord,
  }
}

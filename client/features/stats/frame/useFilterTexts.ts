/*
 * Provides a function for each part of a filter that turns it into text in the reader's language,
 * using the shared formatters of the statistics.
 */
import type { StatsFilter } from '@/utils/stats/filter'
import { useStatsFormat } from '../useStatsFormat'

/** Describes each part of a filter. Unset parts have no text. */
export function useFilterTexts() {
  const {
    t, genre: genreName, format: formatName, day: formatDay, period: formatPeriod, list: joinTexts,
  } = useStatsFormat()

  // With both dates the text is a range, with one it names the open side, and with neither it is
  // empty.
  function periodText({ from, to }: StatsFilter): string {
    if (from && to) return formatPeriod(from, to)
    if (from) return t('stats.filter.fromOnly', { date: formatDay(from) })
    return to ? t('stats.filter.toOnly', { date: formatDay(to) }) : ''
  }

  return {
    period: periodText,
    kind: ({ kind }: StatsFilter) => kind ? t(`stats.filter.${kind}`) : '',
    genre: ({ genre }: StatsFilter) => genre ? genreName(genre) : '',
    mood: ({ mood }: StatsFilter) => mood ? t(`mood.keys.${mood}`) : '',
    // Missing formats count as an empty list.
    formats: ({ formats = [] }: StatsFilter) => joinTexts(formats.map(formatName)),
  }
}

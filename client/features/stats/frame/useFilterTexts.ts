import type { StatsFilter } from '@/utils/stats/filter'
import { useStatsFormat } from '../useStatsFormat'

/** Describes each part of a filter. Unset parts have no text. */
export function useFilterTexts() {
  const { t, num, genre: genreName, format, day, period: formatPeriod, list } = useStatsFormat()

  function periodText({ from, to }: StatsFilter): string {
    if (from && to) return formatPeriod(from, to)
    if (from) return t('stats.filter.fromOnly', { date: day(from) })
    return to ? t('stats.filter.toOnly', { date: day(to) }) : ''
  }
  const kindText = ({ kind }: StatsFilter) => kind ? t(`stats.filter.${kind}`) : ''
  const genreText = ({ genre }: StatsFilter) => genre ? genreName(genre) : ''
  const moodText = ({ mood }: StatsFilter) => mood ? t(`mood.keys.${mood}`) : ''
  const formatsText = ({ formats = [] }: StatsFilter) => list(formats.map(format))

  return {
    t, num, period: periodText, kind: kindText, genre: genreText, mood: moodText, formats: formatsText,
  }
}

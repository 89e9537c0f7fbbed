import type { StatsFilter } from '@/utils/stats/filter'
import { useStatsFormat } from '../useStatsFormat'

/** Describes each part of a filter. Unset parts have no text. */
export function useFilterTexts() {
  const { t, num, genre: genreName, format, day, period: formatPeriod, list } = useStatsFormat()

  function period({ from, to }: StatsFilter): string {
    if (from && to) return formatPeriod(from, to)
    if (from) return t('stats.filter.fromOnly', { date: day(from) })
    return to ? t('stats.filter.toOnly', { date: day(to) }) : ''
  }
  const kind = ({ kind }: StatsFilter) => kind ? t(`stats.filter.${kind}`) : ''
  const genre = ({ genre }: StatsFilter) => genre ? genreName(genre) : ''
  const mood = ({ mood }: StatsFilter) => mood ? t(`mood.keys.${mood}`) : ''
  const formats = ({ formats = [] }: StatsFilter) => list(formats.map(format))

  return { t, num, period, kind, genre, mood, formats }
}

import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import type { CompareSide, StatsComparison } from '@contract/records'
import { compareDiff } from '@/utils/stats/figures'
import { nounInSentence } from '@/utils/texts/capitals'
import { useStatsFormat } from './useStatsFormat'

export interface CompareCard {
  name: string
  value: string
  /** Figure of the other side, as text. */
  was: string
  /** Difference, or empty if a figure is missing. */
  diff: string
}

type ChangeWords = { up: 'more', down: 'less' } | { up: 'higher', down: 'lower' }

/** Describes the two sides of a comparison. */
export function useStatsCompare(source: MaybeRefOrGetter<StatsComparison | null>) {
  const { t, locale, num, genre, period, monthInitials, monthLong } = useStatsFormat()
  const comparison = computed(() => toValue(source))

  function label({ kind, year, from, to, user }: CompareSide): string {
    switch (kind) {
      case 'tbr': return t('stats.compare.tbrLabel', { year })
      case 'read': return t('stats.compare.readLabel', { year })
      case 'friend': return user?.displayName || user?.username || ''
      case 'year': return String(year ?? '')
      case 'period': return from && to ? period(from, to) : ''
    }
  }
  const la = computed(() => comparison.value ? label(comparison.value.a) : '')
  const lb = computed(() => comparison.value ? label(comparison.value.b) : '')
  const title = computed(() => comparison.value ? t('stats.compare.title', { a: la.value, b: lb.value }) : '')

  const cards = computed<CompareCard[]>(() => {
    if (!comparison.value) return []
    const { a, b } = comparison.value
    const wording = a.kind === 'tbr' || b.kind === 'friend' ? 'stats.compare.against' : 'stats.compare.was'

    const count = (total: 'books' | 'pages' | 'hours'): CompareCard => {
      const shown = ({ totals }: CompareSide) => totals[total] === null ? '—' : num(totals[total])
      return {
        name: t(`stats.compare.${total}`),
        value: shown(a),
        was: t(wording, { v: shown(b) }),
        diff: difference(a.totals[total], b.totals[total], 0, { up: 'more', down: 'less' }),
      }
    }
    const stars = ({ totals: { avgRating } }: CompareSide) => avgRating === null ? '–' : `${num(avgRating, 1)} ★`
    return [count('books'), count('pages'), count('hours'), {
      name: t('stats.compare.avg'),
      value: stars(a),
      was: t(wording, { v: stars(b) }),
      diff: difference(a.totals.avgRating, b.totals.avgRating, 1, { up: 'higher', down: 'lower' }),
    }]
  })

  function difference(a: number | null, b: number | null, decimals: number, words: ChangeWords) {
    const found = compareDiff(a, b, decimals)
    if (!found) return ''
    if (found.dir === 'same') return t('stats.compare.same')
    return t(`stats.compare.${words[found.dir]}`, { n: num(found.value, decimals) })
  }

  /** Null if a side has no figures per month. */
  const months = computed(() => {
    const [a, b] = [comparison.value?.a.perMonth, comparison.value?.b.perMonth]
    if (!a || !b) return null
    return monthInitials.value.map((label, month) => ({ label, a: a[month] ?? 0, b: b[month] ?? 0 }))
  })

  const running = computed(() => {
    const month = comparison.value?.runningMonth
    return month ? t('stats.compare.running', { month: monthLong(month) }) : ''
  })

  const biggest = computed(() => {
    if (!comparison.value?.biggest) return t('stats.compare.noBiggest')
    const { a, b, biggest } = comparison.value
    const against = a.kind === 'tbr' ? 'Tbr' : b.kind === 'friend' ? 'Friend' : ''
    const direction = biggest.a > biggest.b ? 'More' : 'Less'
    return t(`stats.compare.biggest${against}${direction}`, {
      n: Math.abs(biggest.a - biggest.b), genre: nounInSentence(genre(biggest.genre), locale.value), b: lb.value,
    })
  })

  return { la, lb, title, cards, months, running, biggest }
}

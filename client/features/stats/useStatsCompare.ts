/*
 * Turns a comparison of two sides, such as two years or the reader and a friend, into texts and
 * figures for display. The source may be a ref or getter, and the results are computed from it, so
 * they follow a new comparison or language. Labels of the sides feed the title and the sentence
 * about the biggest difference, while the cards pair the figures of both sides. Without a
 * comparison, the texts are empty and there are no cards, but the biggest difference still has a
 * text saying that there is none.
 */
import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import type { CompareSide, StatsComparison } from '@contract/records'
import { compareDiff } from '@/utils/stats/figures'
import { nounInSentence } from '@/utils/texts/capitals'
import { useStatsFormat } from './useStatsFormat'

export interface CompareCard {
  name: string
  value: string
  /** Text with the figure of the other side, such as "was 12" or "vs 12". */
  was: string
  /** Difference as text. Empty if a figure is missing. */
  diff: string
}

/**
 * The union keeps the words paired, so "more" can't be combined with "lower".
 */
type ChangeWords = { up: 'more', down: 'less' } | { up: 'higher', down: 'lower' }

/** Returns the part of a translation key that depends on the sides. */
function comparedWith(a: CompareSide, b: CompareSide) {
  // The first side is checked before the second, so a `tbr` side decides the key whatever it is
  // compared with.
  if (a.kind === 'tbr') return 'Tbr'
  return b.kind === 'friend' ? 'Friend' : ''
}

export function useStatsCompare(source: MaybeRefOrGetter<StatsComparison | null>) {
  const { t, locale, num, genre, period, monthInitials, monthLong } = useStatsFormat()
  const comparison = computed(() => toValue(source))

  function label({ kind, year, from, to, user }: CompareSide): string {
    switch (kind) {
      case 'tbr': return t('stats.compare.tbrLabel', { year })
      case 'read': return t('stats.compare.readLabel', { year })
      // An empty display name also falls through to the username, because `||` is used instead of
      // `??`.
      case 'friend': return user?.displayName || user?.username || ''
      case 'year': return String(year ?? '')
      case 'period': return from && to ? period(from, to) : ''
    }
  }
  const firstLabel = computed(() => comparison.value ? label(comparison.value.a) : '')
  const secondLabel = computed(() => comparison.value ? label(comparison.value.b) : '')
  const title = computed(() => comparison.value ? t('stats.compare.title', { a: firstLabel.value, b: secondLabel.value }) : '')

  const cards = computed<CompareCard[]>(() => {
    if (!comparison.value) return []
    const { a, b } = comparison.value
    // If this is true, the other figure is written as "was 12", otherwise as "vs 12".
    const comparesPeriods = a.kind !== 'tbr' && b.kind !== 'friend'
    const otherSideKey = comparesPeriods ? 'stats.compare.was' : 'stats.compare.against'

    const totalCard = (total: 'books' | 'pages' | 'hours'): CompareCard => {
      // Only null becomes a dash. A total of 0 is a real figure and is formatted as a number.
      const format = ({ totals }: CompareSide) => totals[total] === null ? '—' : num(totals[total])
      return {
        name: t(`stats.compare.${total}`),
        value: format(a),
        was: t(otherSideKey, { v: format(b) }),
        diff: describeDifference(a.totals[total], b.totals[total], { up: 'more', down: 'less' }),
      }
    }
    const formatRating = ({ totals: { avgRating } }: CompareSide) => avgRating === null ? '–' : `${num(avgRating, 1)} ★`
    const ratingCard: CompareCard = {
      name: t('stats.compare.avg'),
      value: formatRating(a),
      was: t(otherSideKey, { v: formatRating(b) }),
      diff: describeDifference(a.totals.avgRating, b.totals.avgRating, { up: 'higher', down: 'lower' }, { decimals: 1 }),
    }
    return [totalCard('books'), totalCard('pages'), totalCard('hours'), ratingCard]
  })

  // Passes the same `decimals` to the comparison and to the number format. The direction picks the
  // word: "up" gives the key `stats.compare.more` for books, but `stats.compare.higher` for the
  // rating.
  function describeDifference(a: number | null, b: number | null, words: ChangeWords, { decimals } = { decimals: 0 }) {
    const difference = compareDiff(a, b, decimals)
    if (!difference) return ''
    if (difference.dir === 'same') return t('stats.compare.same')
    return t(`stats.compare.${words[difference.dir]}`, { n: num(difference.value, decimals) })
  }

  /** Books per month of both sides. Null if a side has no figures per month. */
  const months = computed(() => {
    const [a, b] = [comparison.value?.a.perMonth, comparison.value?.b.perMonth]
    if (!a || !b) return null
    // The index is the position in the year, so both lists must start with January. A month
    // without an entry counts as 0.
    return monthInitials.value.map((label, month) => ({ label, a: a[month] ?? 0, b: b[month] ?? 0 }))
  })

  const runningMonthNote = computed(() => {
    const month = comparison.value?.runningMonth
    return month ? t('stats.compare.running', { month: monthLong(month) }) : ''
  })

  const biggestDifference = computed(() => {
    if (!comparison.value?.biggest) return t('stats.compare.noBiggest')
    const { a, b, biggest } = comparison.value
    // With 9 books against a friend's 4, the key is `stats.compare.biggestFriendMore` and `n` is
    // 5. The direction is in the key, so `n` is passed without a sign.
    const direction = biggest.a > biggest.b ? 'More' : 'Less'
    return t(`stats.compare.biggest${comparedWith(a, b)}${direction}`, {
      n: Math.abs(biggest.a - biggest.b),
      genre: nounInSentence(genre(biggest.genre), locale.value),
      b: secondLabel.value,
    })
  })

  return {
    la: firstLabel, lb: secondLabel, title, cards, months, running: runningMonthNote, biggest: biggestDifference,
  }
}

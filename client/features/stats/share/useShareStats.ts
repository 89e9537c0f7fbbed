/*
 * Turns the statistics that the URL selects into a share picture and the texts and links of the
 * page around it. The query is read once during setup, so the kind, the month and the two sides
 * stay fixed after that. The loaded data goes into a model, and `card` pairs that model with the
 * function that draws it. For a comparison, the data first passes through `useStatsCompare`, and
 * the model is made from its results. Switching the details on or off builds a new model without
 * changing the path of the request.
 */
import { computed, ref } from 'vue'
import { useRoute } from 'vue-router'
import type { AllTimeStats, BookBrief, MonthStats, StatsComparison, TopAuthor } from '@contract/records'
import { composerProps } from '@/components/share/composerProps'
import { isShareable } from '@/utils/books/bookDisplay'
import type { RouteQuery } from '@/utils/browser/query'
import { monthFromQuery } from '@/utils/dates/days'
import { comparisonFromQuery } from '@/utils/stats/comparison'
import { topGenreSlices } from '@/utils/stats/figures'
import { firstAndLastInitial } from '../initials'
import { statsUrls } from '../statsUrls'
import { useStatsCompare } from '../useStatsCompare'
import { useStatsFilter } from '../useStatsFilter'
import { useStatsFormat } from '../useStatsFormat'
import { useStatsLoader } from '../useStatsLoader'
import { drawAllTimeStatsCard, type AllTimeShareModel } from './allTimeCard'
import type { DetailRow } from './blocks'
import { drawCompareStatsCard, type CompareShareModel } from './compareCard'
import { drawMonthStatsCard, type MonthShareModel } from './monthCard'

/** Returns what the URL selects for sharing. For comparisons, its `kind` can also be a filter, such as fiction. */
function shareKind({ kind }: RouteQuery, hasSides: boolean): 'month' | 'all' | 'compare' {
  // Sides are decisive: a query with both sides and `kind=all` is a comparison, not a picture of
  // all time. An absent or unknown kind without sides gives a month.
  if (hasSides || kind === 'compare') return 'compare'
  return kind === 'all' ? 'all' : 'month'
}

/** Share picture that the URL selects: a month, all time, or a comparison. */
export function useShareStats() {
  const { query } = useRoute()
  const { t, num, genre, percent, monthTitle } = useStatsFormat()
  const { filter, keep } = useStatsFilter()
  // The models read this ref inside `card`, so a change to it leads to a new picture.
  const showDetails = ref(true)

  const month = monthFromQuery(query.month)
  const sides = comparisonFromQuery(query)
  const kind = shareKind(query, !!sides)

  // Only the function for the current kind is kept. The path of a comparison reads `filter` on
  // each call, so it follows a changed filter. Without sides there is no path to load.
  const path = {
    month: () => statsUrls.month(month, {}),
    all: () => statsUrls.all({}),
    compare: () => sides && statsUrls.compare(sides.a, sides.b, filter.value),
  }[kind]
  // The type of the data follows from `kind`, which never changes here. The casts below depend on
  // that, so a new kind needs its own path, cast and model.
  const { data } = useStatsLoader<MonthStats | AllTimeStats | StatsComparison>(path)
  // Gets null for the other kinds, so that the data of a month or of all time isn't read as a
  // comparison.
  const comparison = useStatsCompare(() => kind === 'compare' ? data.value as StatsComparison | null : null)

  const coverOf = ({ title, author, coverUrl }: BookBrief) => ({ title, author, coverUrl })
  const figuresOf = ({ books, pages, hours }: MonthStats['totals']) => [
    { value: num(books), label: t('stats.share.books', books) },
    { value: num(pages), label: t('stats.share.pages', pages) },
    { value: num(hours), label: t('stats.share.hours', hours) },
  ]

  function monthModel({ totals, books, genres, fastest, streak, streakKind }: MonthStats): MonthShareModel {
    // The bar with genres has three colours of its own, so a higher number here would make it
    // repeat the accent colour.
    const topGenres = topGenreSlices(genres, 3)
    const streakKey = streakKind === 'weekly' ? 'stats.share.streakWeeks' : 'stats.share.streakDays'
    // The fastest book is left out if there is none, if its number of days is missing or 0, or if
    // it isn't shareable. Covers pass the same `isShareable` check, but the figures still count
    // all books.
    return {
      label: monthTitle(month),
      title: t('stats.share.imageTitle'),
      covers: books.filter(isShareable).map(coverOf),
      figures: [...figuresOf(totals), { value: num(streak), label: t(streakKey, streak) }],
      genres: topGenres,
      genreText: topGenres.map(share => `${genre(share.genre)} ${percent(share.percent)}`).join(' · '),
      fastest: fastest?.days && isShareable(fastest) ? fastestBookRow(fastest, fastest.days) : null,
      details: showDetails.value,
    }
  }

  // The suffix is translated with an empty title, because the row draws the title itself. That way
  // a long title can be shortened while the number of days stays readable.
  const fastestBookRow = (book: BookBrief, days: number): DetailRow => ({
    cover: coverOf(book),
    title: t('stats.share.fastest'),
    name: book.title,
    nameSuffix: t('stats.share.fastestSub', { title: '' }, days),
  })
  // Has no cover, so the row shows a disc with initials. The name is left out of the suffix here
  // too, as it is drawn separately.
  const authorRow = ({ name, books }: TopAuthor): DetailRow => ({
    initials: firstAndLastInitial(name),
    title: t('stats.share.author'),
    name,
    nameSuffix: t('stats.authorSub', { name: '', n: num(books) }, books),
  })
  const thickestBookRow = (book: BookBrief): DetailRow => ({
    cover: coverOf(book),
    title: t('stats.share.thickest'),
    name: book.title,
    nameSuffix: t('stats.bookPages', { title: '', n: num(book.pages ?? 0) }),
  })

  function allTimeModel({ totals, perYear, sharedAuthor, thickest }: AllTimeStats): AllTimeShareModel {
    const figures = figuresOf(totals)
    // Only null means that there is no average. The figure is shown with one decimal, so 4 becomes
    // 4.0.
    if (totals.avgRating !== null) figures.push({ value: num(totals.avgRating, 1), label: t('stats.share.avg') })
    // The author comes before the book. Either can be absent, so there are zero to two rows.
    const rows: DetailRow[] = []
    if (sharedAuthor) rows.push(authorRow(sharedAuthor))
    if (thickest && isShareable(thickest)) rows.push(thickestBookRow(thickest))
    // Without any years, `perYear[0]` is undefined and so is the label. Otherwise the label names
    // the first year in the list.
    return {
      label: perYear[0] && t('stats.share.allLabel', { year: perYear[0].year }),
      title: t('stats.share.allTitle'),
      figures,
      years: perYear.map(({ year, books }) => ({ label: String(year), value: books })),
      rows,
      details: showDetails.value,
    }
  }

  // Takes no argument, because it reads the values that `comparison` derives from the same data.
  // Call it only once that data has been loaded, as `card` does.
  const compareModel = (): CompareShareModel => ({
    title: comparison.title.value,
    legend: [comparison.la.value, comparison.lb.value],
    cards: comparison.cards.value,
    months: comparison.months.value,
    note: comparison.biggest.value,
  })

  // As long as there is no data, no model is built and `composerProps` gets the empty value
  // instead.
  const card = computed(() => {
    const stats = data.value
    switch (kind) {
      case 'month': return composerProps(stats && monthModel(stats as MonthStats), drawMonthStatsCard)
      case 'all': return composerProps(stats && allTimeModel(stats as AllTimeStats), drawAllTimeStatsCard)
      default: return composerProps(stats && compareModel(), drawCompareStatsCard)
    }
  })

  // All three entries are evaluated before `[kind]` picks one, so each must also work for the
  // other kinds. That is why `sides` has a fallback, and why `comparison.title` must be readable
  // without a comparison. The toggle of a comparison is empty, because its model has no details to
  // switch.
  const page = computed(() => ({
    month: {
      title: t('stats.share.title'),
      back: `/stats?month=${month}`,
      filename: `ruvo-maand-${month}`,
      shareTitle: t('stats.share.shareTitle', { month: monthTitle(month) }),
      toggle: t('stats.share.toggle'),
    },
    all: {
      title: t('stats.share.allTitlePage'),
      back: '/stats/all',
      filename: 'ruvo-altijd',
      shareTitle: t('stats.share.allShareTitle'),
      toggle: t('stats.share.allToggle'),
    },
    compare: {
      title: t('stats.share.compareTitlePage'),
      back: keep('/stats/compare', sides ?? {}),
      filename: 'ruvo-vergelijking',
      shareTitle: t('stats.share.compareShareTitle', { title: comparison.title.value }),
      toggle: '',
    },
  })[kind])

  return { page, card, details: showDetails }
}

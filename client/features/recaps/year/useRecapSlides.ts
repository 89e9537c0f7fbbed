/*
 * Turns the review of a year into slides whose texts are translated and whose numbers are
 * formatted for the reader's language. Each kind of slide has its own builder. The computed list
 * asks `recapSlideKeys` for the kinds and their order, runs the builders and drops slides without
 * content. Since the builders read the language and the refs while the list is computed, a change
 * in any of these builds the slides again. With `forOthers`, private items are removed before
 * anything is counted or cut to length, except in the totals, and places in the top 5 are given
 * before that.
 */
import { computed, type Ref } from 'vue'
import type { EarnedBadge, YearReview } from '@contract/records'
import { useTranslate } from '@/i18n'
import { topLevelPerFamily } from '@/utils/badges/badges'
import { badgeFamilyTitle, badgeTitle } from '@/utils/badges/badgeTexts'
import { isShareable } from '@/utils/books/bookDisplay'
import { monthNames } from '@/utils/dates/dateTexts'
import { withRanks } from '@/utils/recaps/top5'
import {
  boldMark, hasContent, peakMonths, recapSlideKeys, splitBold, yearOverYear, type RecapBadge, type RecapRecord,
  type RecapSlide, type RecapSlideKey, type RecapSlideView,
} from '@/utils/recaps/yearReview'
import { capitalizeFirst } from '@/utils/texts/capitals'
import { formatCount, formatPercent } from '@/utils/texts/numbers'
import { translateSeasonLabel } from '@/utils/texts/textLabels'

/** Slides of the year review. `forOthers` hides private books and badges, but the totals still count the books. */
export function useRecapSlides(
  review: Readonly<Ref<YearReview | null>>, year: Readonly<Ref<number>>, { forOthers = false } = {},
) {
  const { t, te, locale } = useTranslate()
  const formatNumber = (n: number) => formatCount(n, locale.value)
  // Removes nulls in both modes, so builders can pass optional items straight in. Private items go
  // only when the slides are for others.
  const visibleItems = <Item extends { shareable?: boolean }>(items: readonly (Item | null)[]): Item[] =>
    items.filter(item => item !== null).filter(item => !forOthers || isShareable(item))

  function genreLabel(genre: string): string {
    if (genre === 'other') return t('wrapped.genres.other')
    const key = `onboarding.genres.names.${genre}`
    // A genre without a translation still gets a readable name: `science_fiction` becomes `Science
    // fiction`.
    return te(key) ? t(key) : capitalizeFirst(genre.replaceAll('_', ' '), locale.value)
  }

  function introSlide(): RecapSlide<'intro'> {
    // Reads the ref instead of taking a review, since this slide is also built before a review has
    // loaded. A missing review and a year with 0 books give the same texts.
    const texts = review.value?.totals.books
      ? { title: t('wrapped.intro.title'), text: t('wrapped.intro.text') }
      : { title: t('wrapped.intro.emptyTitle'), text: t('wrapped.intro.emptyText', { year: year.value }) }
    return { key: 'intro', kicker: t('wrapped.intro.kicker'), year: String(year.value), ...texts }
  }

  /** Compares the year with the previous one. The text is empty if the previous year had no books. */
  function yearComparison({ totals, prevBooks, year }: YearReview): string {
    // With 15 books, a previous year of 14 uses the text for a difference of one, and 12 gives a
    // difference of 3.
    const { key, n: difference } = yearOverYear(totals.books, prevBooks)
    const previousYear = { year: year - 1 }
    if (key === 'none') return ''
    if (key === 'same') return t('wrapped.totals.same', previousYear)
    if (difference === 1) return t(`wrapped.totals.${key}One`, previousYear)
    // Small differences have a translated word, such as `Three`. Without one the number is written
    // in figures, as in `12 books fewer`.
    const numeralKey = `wrapped.totals.num.${difference}`
    const differenceText = te(numeralKey) ? t(numeralKey) : formatNumber(difference)
    return t(`wrapped.totals.${key}`, { n: differenceText, ...previousYear })
  }

  // The list of slides calls this with the review alone, so the comparison is included there.
  // Other callers can turn it off.
  function totalsSlide(review: YearReview, withComparison = true): RecapSlide<'totals'> {
    const { books, pages, hours } = review.totals
    // The marks travel through the translated sentence, wherever a language places the counts.
    // `splitBold` later cuts the sentence at them into bold and plain pieces.
    const pageCount = boldMark(t('wrapped.totals.pages', { n: formatNumber(pages) }, pages))
    const hourCount = boldMark(t('wrapped.totals.hours', { n: formatNumber(hours) }, hours))
    // Imported books have no reading time.
    const sentence = hours ? t('wrapped.totals.sentence', { pages: pageCount, hours: hourCount }) : `${pageCount}.`
    // Either false or an empty text means no comparison, and then no space is added after the
    // sentence.
    const comparison = withComparison && yearComparison(review)
    return {
      key: 'totals',
      kicker: t('wrapped.totals.kicker'),
      number: formatNumber(books),
      unit: t('wrapped.totals.books', books),
      sentence: splitBold(comparison ? `${sentence} ${comparison}` : sentence),
      covers: visibleItems(review.covers),
    }
  }

  function genresSlide({ genres }: YearReview): RecapSlide<'genres'> {
    // With `other` at 60% and `crime` at 40%, the slide names `crime` and its 40%. `other` is
    // named only if there is no other genre, and without genres the name stays empty. The rows
    // below still include `other`.
    const topGenre = genres.find(({ genre }) => genre !== 'other') ?? genres[0]
    return {
      key: 'genres',
      kicker: t('wrapped.genres.kicker'),
      name: topGenre ? genreLabel(topGenre.genre) : '',
      sub: topGenre ? t('wrapped.genres.share', { n: topGenre.percent }) : '',
      rows: genres.slice(0, 5).map(({ genre, percent }) => ({
        label: genreLabel(genre), percent, share: formatPercent(percent, locale.value),
      })),
    }
  }

  function monthsSlide({ topMonths, perMonth, longestStreak }: YearReview): RecapSlide<'months'> {
    // The months chosen in the review take priority over those calculated from the counts.
    const bestMonths = topMonths.length ? topMonths : peakMonths(perMonth)
    const allNames = monthNames(locale.value, 'long')
    // Months count from 1 and the names from 0. The heading has room for two months, so with three
    // or more the rest are just highlighted in the chart.
    const [firstName = '', secondName] = bestMonths.map(month => allNames[month - 1])
    const heading = secondName ? t('wrapped.months.and', { a: firstName, b: secondName }) : firstName
    // The 0 matters for an empty list, where `Math.max` would otherwise return -Infinity.
    const mostBooks = Math.max(0, ...perMonth)
    return {
      key: 'months',
      kicker: t('wrapped.months.kicker'),
      name: capitalizeFirst(heading, locale.value),
      sub: t('wrapped.months.books', { n: formatNumber(mostBooks) }, mostBooks),
      perMonth,
      highlight: bestMonths,
      letters: monthNames(locale.value, 'narrow'),
      chartLabel: t('wrapped.months.chart'),
      streakKicker: t('wrapped.months.streak'),
      streak: longestStreak ? t('wrapped.months.streakDays', { n: formatNumber(longestStreak) }, longestStreak) : '',
    }
  }

  function recordsSlide(review: YearReview): RecapSlide<'records'> {
    // A missing book and a hidden one both give undefined here, so the checks below handle them
    // alike.
    const [fastest] = visibleItems([review.fastest])
    const [thickest] = visibleItems([review.thickest])
    // The author's name could reveal private books, so slides for others use the separate
    // `sharedAuthor`, which may be null.
    const author = forOthers ? review.sharedAuthor : review.topAuthor
    const records: RecapRecord[] = []
    // Takes the count as a number, since the translation needs it to choose between singular and
    // plural as well as for the text.
    const add = (key: 'fastest' | 'thickest' | 'author', count: number, record: Omit<RecapRecord, 'label' | 'value'>) => {
      const value = t(`wrapped.records.${key}Value`, { n: formatNumber(count) }, count)
      records.push({ label: t(`wrapped.records.${key}`), value, ...record })
    }
    // A book without a number of days, or with 0, gets no record. The same goes for pages below.
    if (fastest?.days) add('fastest', fastest.days, { title: fastest.title, book: fastest })
    if (thickest?.pages) add('thickest', thickest.pages, { title: thickest.title, book: thickest })
    if (author) add('author', author.books, { title: author.name, book: null, figure: formatNumber(author.books) })
    return { key: 'records', kicker: t('wrapped.records.kicker'), items: records }
  }

  function recapBadge(badge: EarnedBadge): RecapBadge {
    // Level and family titles go through the same translation of seasons, so that they can be
    // compared as text below.
    const levelTitle = translateSeasonLabel(t, badgeTitle(badge))
    const familyTitle = badgeFamilyTitle(badge)
    const name = familyTitle ? translateSeasonLabel(t, familyTitle) : levelTitle
    // The first level of some badges has the same name as the badge.
    return { badge, name, level: name === levelTitle ? '' : levelTitle }
  }

  function badgesSlide(review: YearReview): RecapSlide<'badges'> {
    // Hidden badges are removed first, so that neither count gives them away. Levels 1 and 2 of
    // one family then count as 1 badge and `2 levels`. The number covers all visible families,
    // though at most six are listed.
    const earnedLevels = visibleItems(review.badges)
    const badges = topLevelPerFamily(earnedLevels)
    const levelCount = t('wrapped.badges.levels', { n: formatNumber(earnedLevels.length) }, earnedLevels.length)
    return {
      key: 'badges',
      kicker: t('wrapped.badges.kicker'),
      number: formatNumber(badges.length),
      unit: t('wrapped.badges.unit', badges.length),
      levels: earnedLevels.length > badges.length ? levelCount : '',
      items: badges.slice(0, 6).map(recapBadge),
    }
  }

  // Places are given before private books are removed. If the first book is hidden, the second one
  // keeps place 2 and the gap remains.
  const top5Slide = ({ top5 }: YearReview): RecapSlide<'top5'> =>
    ({ key: 'top5', kicker: t('wrapped.top5.kicker'), books: visibleItems(withRanks(top5)) })

  // The record type demands a builder for each slide key, so a new key without one fails the type
  // check.
  const builders: Record<RecapSlideKey, (review: YearReview) => RecapSlideView> = {
    intro: introSlide,
    totals: totalsSlide,
    genres: genresSlide,
    months: monthsSlide,
    records: recordsSlide,
    badges: badgesSlide,
    top5: top5Slide,
  }

  const slides = computed<RecapSlideView[]>(() => {
    const loadedReview = review.value
    // Shows the intro until the review arrives, so the list is not empty while loading.
    if (!loadedReview) return [introSlide()]
    // `hasContent` needs the finished slide, because hiding private items may have emptied it.
    return recapSlideKeys(loadedReview).map(key => builders[key](loadedReview)).filter(hasContent)
  })

  // The totals builder and the genre names are also returned on their own, for use outside the
  // list of slides.
  return { slides, totals: totalsSlide, genreLabel }
}

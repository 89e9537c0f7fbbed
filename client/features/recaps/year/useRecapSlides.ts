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

/** Slides of the year review with translated texts. `forOthers` leaves out private books and badges. */
export function useRecapSlides(
  review: Readonly<Ref<YearReview | null>>, year: Readonly<Ref<number>>, { forOthers = false } = {},
) {
  const { t, te, locale } = useTranslate()
  const number = (n: number) => formatCount(n, locale.value)
  const visibleItems = <Item extends { shareable?: boolean }>(items: readonly (Item | null)[]): Item[] =>
    items.filter(item => item !== null).filter(item => !forOthers || isShareable(item))

  function genreLabel(genre: string): string {
    if (genre === 'other') return t('wrapped.genres.other')
    const key = `onboarding.genres.names.${genre}`
    return te(key) ? t(key) : capitalizeFirst(genre.replaceAll('_', ' '), locale.value)
  }

  function intro(): RecapSlide<'intro'> {
    const texts = review.value?.totals.books
      ? { title: t('wrapped.intro.title'), text: t('wrapped.intro.text') }
      : { title: t('wrapped.intro.emptyTitle'), text: t('wrapped.intro.emptyText', { year: year.value }) }
    return { key: 'intro', kicker: t('wrapped.intro.kicker'), year: String(year.value), ...texts }
  }

  /** Compares the year with the previous one. Empty if that had no books. */
  function yearLine({ totals, prevBooks, year }: YearReview): string {
    const { key, n } = yearOverYear(totals.books, prevBooks)
    const before = { year: year - 1 }
    if (key === 'none') return ''
    if (key === 'same') return t('wrapped.totals.same', before)
    if (n === 1) return t(`wrapped.totals.${key}One`, before)
    const word = `wrapped.totals.num.${n}`
    return t(`wrapped.totals.${key}`, { n: te(word) ? t(word) : number(n), ...before })
  }

  function totals(review: YearReview, withYearLine = true): RecapSlide<'totals'> {
    const { books, pages, hours } = review.totals
    const pageCount = boldMark(t('wrapped.totals.pages', { n: number(pages) }, pages))
    // Imported books have no reading time.
    const sentence = hours
      ? t('wrapped.totals.sentence', {
          pages: pageCount, hours: boldMark(t('wrapped.totals.hours', { n: number(hours) }, hours)),
        })
      : `${pageCount}.`
    const line = withYearLine && yearLine(review)
    return {
      key: 'totals',
      kicker: t('wrapped.totals.kicker'),
      number: number(books),
      unit: t('wrapped.totals.books', books),
      sentence: splitBold(line ? `${sentence} ${line}` : sentence),
      covers: visibleItems(review.covers),
    }
  }

  function genres({ genres }: YearReview): RecapSlide<'genres'> {
    const top = genres.find(({ genre }) => genre !== 'other') ?? genres[0]
    return {
      key: 'genres',
      kicker: t('wrapped.genres.kicker'),
      name: top ? genreLabel(top.genre) : '',
      sub: top ? t('wrapped.genres.share', { n: top.percent }) : '',
      rows: genres.slice(0, 5).map(({ genre, percent }) => ({
        label: genreLabel(genre), percent, share: formatPercent(percent, locale.value),
      })),
    }
  }

  function months({ topMonths, perMonth, longestStreak }: YearReview): RecapSlide<'months'> {
    const highlight = topMonths.length ? topMonths : peakMonths(perMonth)
    const names = monthNames(locale.value, 'long')
    const [a = '', b] = highlight.map(month => names[month - 1])
    const most = Math.max(0, ...perMonth)
    return {
      key: 'months',
      kicker: t('wrapped.months.kicker'),
      name: capitalizeFirst(b ? t('wrapped.months.and', { a, b }) : a, locale.value),
      sub: t('wrapped.months.books', { n: number(most) }, most),
      perMonth,
      highlight,
      letters: monthNames(locale.value, 'narrow'),
      chartLabel: t('wrapped.months.chart'),
      streakKicker: t('wrapped.months.streak'),
      streak: longestStreak ? t('wrapped.months.streakDays', { n: number(longestStreak) }, longestStreak) : '',
    }
  }

  function records({ topAuthor, sharedAuthor, ...books }: YearReview): RecapSlide<'records'> {
    const [[fastest], [thickest]] = [visibleItems([books.fastest]), visibleItems([books.thickest])]
    const author = forOthers ? sharedAuthor : topAuthor
    const items: RecapRecord[] = []
    const add = (key: 'fastest' | 'thickest' | 'author', n: number, record: Omit<RecapRecord, 'label' | 'value'>) => {
      const value = t(`wrapped.records.${key}Value`, { n: number(n) }, n)
      items.push({ label: t(`wrapped.records.${key}`), value, ...record })
    }
    if (fastest?.days) add('fastest', fastest.days, { title: fastest.title, book: fastest })
    if (thickest?.pages) add('thickest', thickest.pages, { title: thickest.title, book: thickest })
    if (author) add('author', author.books, { title: author.name, book: null, figure: number(author.books) })
    return { key: 'records', kicker: t('wrapped.records.kicker'), items }
  }

  function recapBadge(badge: EarnedBadge): RecapBadge {
    const title = translateSeasonLabel(t, badgeTitle(badge))
    const family = badgeFamilyTitle(badge)
    const name = family ? translateSeasonLabel(t, family) : title
    // The first level of some badges has the same name as the badge.
    return { badge, name, level: name === title ? '' : title }
  }

  function badges(review: YearReview): RecapSlide<'badges'> {
    const levels = visibleItems(review.badges)
    const earned = topLevelPerFamily(levels)
    return {
      key: 'badges',
      kicker: t('wrapped.badges.kicker'),
      number: number(earned.length),
      unit: t('wrapped.badges.unit', earned.length),
      levels: levels.length > earned.length
        ? t('wrapped.badges.levels', { n: number(levels.length) }, levels.length)
        : '',
      items: earned.slice(0, 6).map(recapBadge),
    }
  }

  const top5 = ({ top5 }: YearReview): RecapSlide<'top5'> =>
    ({ key: 'top5', kicker: t('wrapped.top5.kicker'), books: visibleItems(withRanks(top5)) })

  const builders: Record<RecapSlideKey, (review: YearReview) => RecapSlideView> = {
    intro, totals, genres, months, records, badges, top5,
  }

  const slides = computed<RecapSlideView[]>(() => {
    const known = review.value
    return known ? recapSlideKeys(known).map(key => builders[key](known)).filter(hasContent) : [intro()]
  })

  return { slides, totals, genreLabel }
}

/*
 * Turns a book and the reader's choices into the plain data from which the picture is drawn.
 * Everything is translated and formatted here, and facts that aren't known are left out instead of
 * shown as empty.
 */
import type { UserBook } from '@contract/records'
import type { CardFigure, FinishedCardModel } from '@/components/share/cards/drawFinishedCard'
import { readingDays } from '@/components/share/finishedBook'
import type { Locale } from '@/i18n'
import { authorNames } from '@/utils/books/bookDisplay'
import { formatShortDay } from '@/utils/dates/dateTexts'
import { formatCount } from '@/utils/texts/numbers'
import type { TranslateText } from '@/utils/texts/textLabels'

interface CardChoices {
  /**
   * If false, the card's rating is null even for a rated book.
   */
  stars: boolean
  /** Null if there is no quote, or if the reader hides it. */
  quote: string | null
}

/** Builds the content of the picture with which a reader shares a finished book. */
export function finishedCard(
  book: UserBook, { stars, quote }: CardChoices, translate: TranslateText, locale: Locale,
): FinishedCardModel {
  const { title, coverUrl } = book.book
  return {
    book: { title, author: authorNames(book.book), coverUrl },
    label: translate('kast.bookShare.label', {}),
    rating: stars ? book.rating : null,
    quote,
    figures: cardFigures(book, translate, locale),
  }
}

/**
 * Each entry is either a figure or the falsy value that stopped its `&&`, and the filter removes
 * the latter. A page count of null or 0 therefore gives no figure. The order of the array is the
 * order of the figures.
 */
function cardFigures(
  { startedOn, finishedOn, pageCount }: UserBook, translate: TranslateText, locale: Locale,
): CardFigure[] {
  const days = readingDays(startedOn, finishedOn)
  return [
    finishedOn && { value: formatShortDay(finishedOn, locale), label: translate('kast.bookShare.finished', {}) },
    days && { value: formatCount(days, locale), label: translate('kast.bookShare.days', {}, days) },
    pageCount && { value: formatCount(pageCount, locale), label: translate('kast.bookShare.pages', {}, pageCount) },
  ].filter(figure => !!figure)
}

/*
 * Turns the recap of a day, week or month into the texts and flags from which a share image is
 * drawn. `buildRecapCard` makes the first figure the headline and formats the others in the same
 * way. A single day gets its stamp and goal from its own state, while a longer period gets them
 * from the days read and its dates. All wording goes through the translations and the locale that
 * the caller passes in.
 */
import type { RecapDay } from '@contract/records'
import type { useTranslate } from '@/i18n'
import { isShareable } from '@/utils/books/bookDisplay'
import { formatDate, formatMonth, formatShortDay } from '@/utils/dates/dateTexts'
import { recapHeadline, type RecapFigure, type RecapKind } from '@/utils/recaps/recap'
import { stampKind } from '@/utils/stamps/stampDays'
import { formatCount, formatUpToOneDecimal } from '@/utils/texts/numbers'

export interface DayRecapCard {
  kind: string
  /** Whether the day has a stamp, or a longer period has any reading. Otherwise the stamp is drawn faintly. */
  stamped: boolean
  kicker: string
  headline: Figure
  figures: Figure[]
  /** Progress of the daily goal, or the period of a longer recap. */
  goal: string
  books: { title: string, author: string, coverUrl: string | null, line: string }[]
}

interface Figure { value: string, name: string }
interface Period { kind: RecapKind, from: string, today: string }

type Texts = Pick<ReturnType<typeof useTranslate>, 't' | 'locale'>

/**
 * A month is named after the day on which the period ends. A week that has only just begun, with
 * `from` equal to `today`, shows a single date instead of a range.
 */
export function periodLabel({ kind, from, today }: Period, { locale }: Texts): string {
  if (kind === 'month') return formatMonth(today.slice(0, 7), locale.value)
  if (kind === 'week' && from !== today) {
    return `${formatShortDay(from, locale.value)} – ${formatShortDay(today, locale.value)}`
  }
  return formatDate(today, locale.value)
}

/**
 * A freeze counts as a stamp here, so such a day also shows its goal as met.
 */
const hasStamp = ({ state }: RecapDay) => state === 'stamp' || state === 'freeze'

function goalText(recap: RecapDay, { t }: Texts): string {
  if (recap.goalMet || hasStamp(recap)) return t('recap.goalMet')
  const minutesLeft = (recap.goalMinutes ?? 0) - recap.minutes
  // Shows at least 1, as the goal isn't met on this path. With a goal of 20 and 20 minutes read,
  // or with no goal in minutes, the difference would be zero or less.
  return t('recap.goalLeft', { n: Math.max(1, minutesLeft) })
}

function minutesAndPages(minutes: number, pages: number, { t, locale }: Texts): string {
  const formatted = { min: formatCount(minutes, locale.value), pages: formatCount(pages, locale.value) }
  // Zero minutes or pages are left out of the text. If both are zero, the empty string lets
  // `bookLine` drop this part along with its separator.
  if (minutes) return t(pages ? 'recap.bookLine' : 'recap.bookMin', formatted)
  return pages ? `${formatted.pages} ${t('recap.pages', pages)}` : ''
}

/**
 * `filter(Boolean)` removes the empty text and the `false` of an unfinished book, so the dot
 * appears only between two real parts.
 */
const bookLine = ({ minutes, pages, finished }: RecapDay['books'][number], texts: Texts) =>
  [minutesAndPages(minutes, pages, texts), finished && texts.t('recap.finished')].filter(Boolean).join(' · ')

/** Creates the content of a share image for a day, week or month. */
export function buildRecapCard(recap: RecapDay, period: Period, showBooks: boolean, texts: Texts): DayRecapCard {
  const { t, locale } = texts
  const isToday = period.kind === 'today'
  // The value is also passed to `t`, so that the name can agree with the number.
  const formatFigure = ({ key, value }: RecapFigure): Figure =>
    ({ value: formatUpToOneDecimal(value, locale.value), name: t(`recap.${key}`, value) })
  // A recap may yield no figures at all. `mainFigure` is then undefined, and the headline becomes
  // a pair of empty texts.
  const [mainFigure, ...otherFigures] = recapHeadline(recap)
  // Books that aren't shareable are left out even if the reader wants to show books.
  const books = showBooks ? recap.books.filter(isShareable) : []

  return {
    kind: recap.state === 'freeze' ? 'freeze' : stampKind(recap.kind, recap.date),
    stamped: isToday ? hasStamp(recap) : recap.daysRead > 0,
    kicker: t(`recap.kicker.${period.kind}`),
    headline: mainFigure ? formatFigure(mainFigure) : { value: '', name: '' },
    figures: otherFigures.map(formatFigure),
    goal: isToday ? goalText(recap, texts) : periodLabel(period, texts),
    books: books.map(book => ({
      title: book.title,
      author: book.authors.join(', '),
      coverUrl: book.coverUrl,
      line: bookLine(book, texts),
    })),
  }
}

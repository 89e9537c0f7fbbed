import type { RecapDay } from '@contract/records'
import type { useTranslate } from '@/i18n'
import { isShareable } from '@/utils/books/bookDisplay'
import { formatDate, formatMonth, formatShortDay } from '@/utils/dates/dateTexts'
import { recapHeadline, type RecapFigure, type RecapKind } from '@/utils/recaps/recap'
import { stampKind } from '@/utils/stamps/stampDays'
import { formatCount, formatUpToOneDecimal } from '@/utils/texts/numbers'

export interface DayRecapCard {
  kind: string
  /** Whether the stamp was earned. Otherwise it is faint. */
  stamped: boolean
  kicker: string
  headline: Figure
  figures: Figure[]
  goal: string
  books: { title: string, author: string, coverUrl: string | null, line: string }[]
}

interface Figure {
  value: string
  name: string
}

interface Period {
  kind: RecapKind
  from: string
  today: string
}

type Texts = Pick<ReturnType<typeof useTranslate>, 't' | 'locale'>

/** Formats the period of a recap. */
export function periodLabel({ kind, from, today }: Period, { locale }: Texts): string {
  if (kind === 'month') return formatMonth(today.slice(0, 7), locale.value)
  if (kind === 'week' && from !== today) {
    return `${formatShortDay(from, locale.value)} – ${formatShortDay(today, locale.value)}`
  }
  return formatDate(today, locale.value)
}

/** Creates the content of a share image for a day, week or month. */
export function dayRecapCard(recap: RecapDay, period: Period, showBooks: boolean, texts: Texts): DayRecapCard {
  const { t, locale } = texts
  const isToday = period.kind === 'today'
  const hasStamp = recap.state === 'stamp' || recap.state === 'freeze'
  const figure = ({ key, value }: RecapFigure): Figure =>
    ({ value: formatUpToOneDecimal(value, locale.value), name: t(`recap.${key}`, value) })
  const [first, ...others] = recapHeadline(recap)

  function goal() {
    if (!isToday) return periodLabel(period, texts)
    if (recap.goalMet || hasStamp) return t('recap.goalMet')
    return t('recap.goalLeft', { n: Math.max(1, (recap.goalMinutes ?? 0) - recap.minutes) })
  }

  /** Returns the text for a book. Books without minutes have a shorter one. */
  function bookLine({ minutes, pages: read, finished }: RecapDay['books'][number]) {
    const [min, pages] = [formatCount(minutes, locale.value), formatCount(read, locale.value)]
    const timed = minutes ? t(read ? 'recap.bookLine' : 'recap.bookMin', { min, pages }) : ''
    const onlyPages = !minutes && read ? `${pages} ${t('recap.pages', read)}` : ''
    return [timed, onlyPages, finished && t('recap.finished')].filter(Boolean).join(' · ')
  }

  return {
    kind: recap.state === 'freeze' ? 'freeze' : stampKind(recap.kind, recap.date),
    stamped: isToday ? hasStamp : recap.daysRead > 0,
    kicker: t(`recap.kicker.${period.kind}`),
    headline: first ? figure(first) : { value: '', name: '' },
    figures: others.map(figure),
    goal: goal(),
    books: showBooks ? recap.books.filter(isShareable).map(entry => ({
      title: entry.title,
      author: entry.authors.join(', '),
      coverUrl: entry.coverUrl,
      line: bookLine(entry),
    })) : [],
  }
}

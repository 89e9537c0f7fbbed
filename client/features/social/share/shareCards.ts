import type { Locale } from '@contract/keys'
import type { Book, Person, ReadShare, YearTogether } from '@contract/records'
import type { ReadTogetherCardModel } from '@/components/share/buddy/readTogetherCard'
import type { YearTogetherCardModel } from '@/components/share/buddy/yearTogetherCard'
import type { MessageKey } from '@/i18n'
import { formatDate } from '@/utils/dates/dateTexts'
import { joinNames } from '@/utils/texts/joinNames'
import { formatCount } from '@/utils/texts/numbers'
import type { TranslateText } from '@/utils/texts/textLabels'

/** Texts of a picture, without its format and theme. */
type Words<Model> = Omit<Model, 'format' | 'theme'>

interface Teller {
  t: TranslateText
  locale: Locale
  /** The reader who shares. */
  me: Pick<Person, 'username' | 'displayName'>
  /** Whether to show ratings and quotes. */
  extras: boolean
}

const onCard = ({ displayName: name, username }: Teller['me']) => ({ name, username })
const coverOnCard = ({ title, authors, coverUrl: url }: Book) => ({ title, author: authors[0]?.name, url })

/** Puts the reader first, and removes duplicates. */
const withMe = (me: Teller['me'], others: readonly Person[]) =>
  [me, ...others.filter(({ username }) => username !== me.username)].map(onCard)

const namesOf = (people: readonly { name: string }[], locale: Locale) =>
  joinNames(people.map(({ name }) => name), locale)

/** Highlighted number with its unit. */
function counted({ t, locale }: Teller, n: number, unit: MessageKey, after: string) {
  return [{ text: formatCount(n, locale), bold: true }, { text: ` ${t(unit, {}, n)}${after}` }]
}

/** Card of a book that friends have read together. */
export function readTogetherTexts(teller: Teller, read: ReadShare): Words<ReadTogetherCardModel> {
  const { t, locale, me, extras } = teller
  const people = withMe(me, read.readers.map(({ person }) => person))
  const quotes = [...read.readers.filter(reader => reader.me), ...read.readers.filter(reader => !reader.me)]
  return {
    label: t('social.share.readTogether', {}),
    people,
    kicker: t('social.share.kicker', { names: namesOf(people, locale) }, people.length),
    title: read.book.title,
    line: [
      { text: `${t('social.share.in', {})} ` },
      ...counted(teller, read.days, 'social.share.days', ', '),
      ...counted(teller, read.chapters, 'social.share.chapters', ` ${t('social.and', {})} `),
      ...counted(teller, read.messages, 'social.share.messages', '.'),
      ...read.finishedOn
        ? [{ text: ` ${t('social.share.doneOn', { date: formatDate(read.finishedOn, locale) })}` }]
        : [],
    ],
    cover: coverOnCard(read.book),
    quotes: extras && read.readers.some(reader => !reader.me)
      ? quotes.map(({ person, rating, quote }) => ({ person: onCard(person), rating, quote }))
      : null,
  }
}

/** Card of the books read with a friend in a year. */
export function yearTogetherTexts(teller: Teller, together: YearTogether): Words<YearTogetherCardModel> {
  const { t, locale, me, extras } = teller
  const { year, partner, books, favourite, longest } = together
  const people = withMe(me, [partner])
  return {
    label: t('social.share.yearLabel', { year }),
    people,
    kicker: t('social.share.yearKicker', { names: namesOf(people, locale) }),
    count: formatCount(books, locale),
    unit: t('social.share.books', {}, books),
    line: [
      { text: `${t('social.share.thatIs', {})} ` },
      ...counted(teller, together.pages, 'social.share.pages', ', '),
      ...counted(teller, together.buddyReads, 'social.share.buddyReads', ', '),
      ...counted(teller, together.readAlongs, 'social.share.readAlongs', ` ${t('social.and', {})} `),
      ...counted(teller, together.messages, 'social.share.messages', '.'),
    ],
    covers: together.covers.map(coverOnCard),
    favourite: favourite && {
      label: t('social.share.favourite', {}), title: favourite.book.title, rating: extras ? favourite.rating : null,
    },
    longest: longest && {
      text: t('social.share.longest', { title: longest.book.title, n: longest.weeks }, longest.weeks),
      title: longest.book.title,
    },
  }
}

/** Turns a title into a part of a file name. */
export const fileSlug = (text: string): string => text.toLowerCase().replace(/[^a-z0-9]+/g, '-')

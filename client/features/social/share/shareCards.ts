/*
 * Turns a shared read or a year with a friend into the translated texts of a share card, without
 * drawing anything. Both builders take the same context, put the sharer first among the people,
 * and compose a line from bold numbers and plain words. Ratings and quotes are passed on only if
 * the context allows it. The functions keep no state, so the same input and translations give the
 * same card.
 */
import type { Locale } from '@contract/keys'
import type { Book, Person, ReadShare, YearTogether } from '@contract/records'
import type { ReadTogetherCardModel } from '@/components/share/buddy/readTogetherCard'
import type { YearTogetherCardModel } from '@/components/share/buddy/yearTogetherCard'
import type { MessageKey } from '@/i18n'
import { formatDate } from '@/utils/dates/dateTexts'
import { joinNames } from '@/utils/texts/joinNames'
import { formatCount } from '@/utils/texts/numbers'
import type { TranslateText } from '@/utils/texts/textLabels'

/** Content of a share card, without its format and theme. */
type CardTexts<Model> = Omit<Model, 'format' | 'theme'>

/**
 * `t` and `locale` must belong to the same language: `t` supplies the words, while `locale`
 * formats the numbers, dates and lists of names between them.
 */
interface CardContext {
  t: TranslateText
  locale: Locale
  /** The reader who shares. */
  me: Pick<Person, 'username' | 'displayName'>
  /** Whether to show ratings and quotes. */
  showOpinions: boolean
}

/**
 * Copies just the two fields the card needs, so ids and avatars of a full person don't end up in
 * the model.
 */
const cardPerson = ({ displayName: name, username }: CardContext['me']) => ({ name, username })
/**
 * Only the first author is named. Without authors, `author` is undefined.
 */
const cardCover = ({ title, authors, coverUrl: url }: Book) => ({ title, author: authors[0]?.name, url })

/** Puts the reader first, and removes duplicates. */
const meAndOthers = (me: CardContext['me'], people: readonly Person[]) =>
  [me, ...people.filter(({ username }) => username !== me.username)].map(cardPerson)

const namesOf = (people: readonly { name: string }[], locale: Locale) =>
  joinNames(people.map(({ name }) => name), locale)

/** Highlighted number, followed by its unit and a separator. */
function boldCount({ t, locale }: CardContext, count: number, unit: MessageKey, separator: string) {
  // The count is also passed to `t` to choose between singular and plural. In English, 1200
  // messages with separator "." give a bold "1,200" and a plain " messages.", while 1 day gives
  // "1" and " day".
  return [{ text: formatCount(count, locale), bold: true }, { text: ` ${t(unit, {}, count)}${separator}` }]
}

/** Card of a book that friends have read together. */
export function readTogetherTexts(context: CardContext, read: ReadShare): CardTexts<ReadTogetherCardModel> {
  const { t, locale, me, showOpinions } = context
  // Duplicates are recognised by username. The sharer is normally among the readers too, and would
  // otherwise be named twice.
  const people = meAndOthers(me, read.readers.map(({ person }) => person))
  const partners = read.readers.filter(reader => !reader.me)
  // Puts the sharer first, as in `people`, so names and quotes appear in the same order. The other
  // readers keep the order of the response.
  const quotedReaders = [...read.readers.filter(reader => reader.me), ...partners]
  // The sentence starts with a space because the part before it ends with a full stop. Without a
  // finishing day the empty list adds nothing to the line.
  const finishedSentence = read.finishedOn
    ? [{ text: ` ${t('social.share.doneOn', { date: formatDate(read.finishedOn, locale) })}` }]
    : []
  // A read without other readers gets no quotes, even if the sharer wants to show opinions.
  const hasQuotes = showOpinions && partners.length > 0
  return {
    label: t('social.share.readTogether', {}),
    people,
    kicker: t('social.share.kicker', { names: namesOf(people, locale) }, people.length),
    title: read.book.title,
    line: [
      { text: `${t('social.share.in', {})} ` },
      ...boldCount(context, read.days, 'social.share.days', ', '),
      ...boldCount(context, read.chapters, 'social.share.chapters', ` ${t('social.and', {})} `),
      ...boldCount(context, read.messages, 'social.share.messages', '.'),
      ...finishedSentence,
    ],
    cover: cardCover(read.book),
    quotes: hasQuotes
      ? quotedReaders.map(({ person, rating, quote }) => ({ person: cardPerson(person), rating, quote }))
      : null,
  }
}

/** Card of the books read with a friend in a year. */
export function yearTogetherTexts(context: CardContext, together: YearTogether): CardTexts<YearTogetherCardModel> {
  const { t, locale, me, showOpinions } = context
  const { year, partner, books, favourite, longest } = together
  const people = meAndOthers(me, [partner])
  // Counts of zero stay in the line, as in "0 read-alongs". Without a favourite or longest read,
  // its empty value is passed on instead of a text. Hiding opinions clears the rating of the
  // favourite but keeps its title.
  return {
    label: t('social.share.yearLabel', { year }),
    people,
    kicker: t('social.share.yearKicker', { names: namesOf(people, locale) }),
    count: formatCount(books, locale),
    unit: t('social.share.books', {}, books),
    line: [
      { text: `${t('social.share.thatIs', {})} ` },
      ...boldCount(context, together.pages, 'social.share.pages', ', '),
      ...boldCount(context, together.buddyReads, 'social.share.buddyReads', ', '),
      ...boldCount(context, together.readAlongs, 'social.share.readAlongs', ` ${t('social.and', {})} `),
      ...boldCount(context, together.messages, 'social.share.messages', '.'),
    ],
    covers: together.covers.map(cardCover),
    favourite: favourite && {
      label: t('social.share.favourite', {}),
      title: favourite.book.title,
      rating: showOpinions ? favourite.rating : null,
    },
    longest: longest && {
      text: t('social.share.longest', { title: longest.book.title, n: longest.weeks }, longest.weeks),
      title: longest.book.title,
    },
  }
}

/** Turns a title into a part of a file name. */
export const fileSlug = (text: string): string => text.toLowerCase().replace(/[^a-z0-9]+/g, '-')

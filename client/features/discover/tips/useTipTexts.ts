/*
 * Turns the data of tips into translated lines for the current locale. The composable keeps no
 * state of its own: the functions get their data as arguments and share the helpers for genre
 * names, ratings and page counts. Where nothing can be said, they return an empty string, which
 * the functions that join several parts leave out.
 */
import type { Genre, Season } from '@contract/keys'
import type { BestsellerTip, Book, FriendEntry, Reason } from '@contract/records'
import { useTranslate } from '@/i18n'
import { authorNames } from '@/utils/books/bookDisplay'
import { formatYear } from '@/utils/dates/dateTexts'
import { capitalizeFirst } from '@/utils/texts/capitals'
import { joinNames } from '@/utils/texts/joinNames'
import { formatCount, formatOneDecimal } from '@/utils/texts/numbers'

/** Texts of tips: reasons, readers and genres. */
export function useTipTexts() {
  const { t, te, locale } = useTranslate()

  function genreName(genre: string): string {
    // A genre without a translation is shown as it is, instead of its translation key.
    const key = `onboarding.genres.names.${genre}`
    return te(key) ? t(key) : genre
  }
  const joinList = (names: readonly string[]) => joinNames(names, locale.value)

  /** Returns a small number as a word. */
  function numberWord(n: number): string {
    const key = `discover.numbers.${n}`
    return te(key) ? t(key) : String(n)
  }
  const capitalizedNumberWord = (n: number) => capitalizeFirst(numberWord(n), locale.value)

  /** Returns the parameters of a text with a rating: its values, and the count that selects the plural form. */
  function ratingParams(rating: number | null): [values: { n: string }, pluralCount: number] {
    const stars = rating ?? 0
    // Whole ratings are written without a decimal, so 4 becomes "4", while 4.5 is formatted for
    // the locale. A missing rating counts as 0 and takes the second way.
    const isWholeNumber = stars > 0 && Number.isInteger(stars)
    const n = isWholeNumber ? String(stars) : formatOneDecimal(stars, locale.value)
    // Only exactly 1 is singular; 1.5 already takes the plural, as in "1.5 stars".
    return [{ n }, stars === 1 ? 1 : 2]
  }

  function reasonText(reason: Reason | null, season: Season): string {
    switch (reason?.kind) {
      case 'genre': {
        // Only the first genre is named. Without one the text is empty.
        const [genre] = reason.genres ?? []
        return genre ? t('discover.reason.genre', { genre: genreName(genre) }) : ''
      }
      // Both kinds share this line, since the kind itself is the last part of the translation key.
      case 'because_read':
      case 'like_tbr': return t(`discover.reason.${reason.kind}`, { title: reason.work?.title ?? '' })
      case 'readers_like_you':
        return t('discover.reason.readers_like_you', { rating: formatOneDecimal(reason.rating ?? 0, locale.value) })
      case 'season': return t('discover.reason.season', { season: t(`discover.reason.seasonName.${season}`) })
      default: return ''
    }
  }

  function friendActivityText(friends: readonly FriendEntry[]): string {
    const [firstFriend] = friends
    if (!firstFriend) return ''
    // A group without a common activity gives null, and the text then covers the first friend
    // alone.
    const commonText = friends.length > 1 ? commonActivityText(friends) : null
    return commonText ?? singleActivityText(firstFriend)
  }

  function commonActivityText(friends: readonly FriendEntry[]): string | null {
    const names = joinList(friends.map(({ user }) => user.displayName))
    const haveAll = (...kinds: FriendEntry['kind'][]) => friends.every(({ kind }) => kinds.includes(kind))
    // The order of kinds doesn't matter here: one friend who read the book and one who rated it
    // are both counted as readers. A mix such as "reading" and "read" matches none of the three
    // checks.
    if (haveAll('read', 'rated')) return t('discover.friend.readMany', { names })
    if (haveAll('reading')) return t('discover.friend.readingMany', { names })
    if (haveAll('wants')) return t('discover.friend.wantsMany', { names })
    return null
  }

  function singleActivityText({ user, kind, page, rating }: FriendEntry): string {
    const name = user.displayName
    // Without a page number, "reading" goes on to the next line and gets the text without a page.
    if (kind === 'reading' && page) return t('discover.friend.readingPage', { name, page })
    // The kind becomes part of the key, so a new kind needs a text under discover.friend.
    if (kind !== 'rated') return t(`discover.friend.${kind}`, { name })
    const [ratingValues, pluralCount] = ratingParams(rating)
    return t('discover.friend.rated', { name, ...ratingValues }, pluralCount)
  }

  const pagesText = (pages: number | null) => pages ? t('discover.pages', { n: formatCount(pages, locale.value) }) : ''

  const authorPagesLine = (book: Book) => [authorNames(book), pagesText(book.pages)].filter(Boolean).join(' · ')

  // A missing or zero rating or page count is falsy and filtered out, so no separator is left
  // without a value.
  const ratingFactsLine = ({ averageRating, pages, firstPublished }: Book) => [
    averageRating && `★ ${formatOneDecimal(averageRating, locale.value)}`,
    pagesText(pages),
    formatYear(firstPublished, locale.value),
  ].filter(Boolean).join(' · ')

  function bestsellerNote(
    { myStatus, myRating, new: isNew, genre }: BestsellerTip, listGenre: Genre | null, isOnTbr: boolean,
  ): string {
    // The first matching rule wins: the TBR, then the reader's own rating, then facts about the
    // list. A book that was read but not rated goes on to the later rules.
    if (isOnTbr) return t('discover.onList')
    if (myStatus === 'read' && myRating) return t('discover.bestsellers.gaveStars', ...ratingParams(myRating))
    const isGeneralList = !listGenre
    // A general list mixes genres, so the book's own genre is more useful here and comes even
    // before the note on new books.
    if (isGeneralList) return genre ? genreName(genre) : ''
    if (isNew) return t('discover.bestsellers.newInTop')
    return t('discover.bestsellers.popularIn', { genre: genreName(listGenre) })
  }

  return {
    t, locale, genreName, joinList, numberWord, capitalizedNumberWord, ratingParams, pagesText,
    reasonText, friendActivityText, authorPagesLine, ratingFactsLine, bestsellerNote,
  }
}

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
    const key = `onboarding.genres.names.${genre}`
    return te(key) ? t(key) : genre
  }
  const list = (names: readonly string[]) => joinNames(names, locale.value)

  /** Returns a small number as a word. */
  function numberWord(n: number): string {
    const key = `discover.numbers.${n}`
    return te(key) ? t(key) : String(n)
  }
  const capitalizedNumberWord = (n: number) => capitalizeFirst(numberWord(n), locale.value)

  /** Returns a rating with the count that selects the plural form. */
  function stars(rating: number | null): [values: { n: string }, count: number] {
    const starCount = rating ?? 0
    const n = starCount && Number.isInteger(starCount) ? String(starCount) : formatOneDecimal(starCount, locale.value)
    return [{ n }, starCount === 1 ? 1 : 2]
  }

  function reasonText(reason: Reason | null, season: Season): string {
    switch (reason?.kind) {
      case 'genre': {
        const [genre] = reason.genres ?? []
        return genre ? t('discover.reason.genre', { genre: genreName(genre) }) : ''
      }
      case 'because_read':
      case 'like_tbr': return t(`discover.reason.${reason.kind}`, { title: reason.work?.title ?? '' })
      case 'readers_like_you':
        return t('discover.reason.readers_like_you', { rating: formatOneDecimal(reason.rating ?? 0, locale.value) })
      case 'season': return t('discover.reason.season', { season: t(`discover.reason.seasonName.${season}`) })
      default: return ''
    }
  }

  function friendActivityText(friends: readonly FriendEntry[]): string {
    const [first] = friends
    if (!first) return ''
    if (friends.length > 1) {
      const names = list(friends.map(({ user }) => user.displayName))
      const all = (...kinds: FriendEntry['kind'][]) => friends.every(({ kind }) => kinds.includes(kind))
      if (all('read', 'rated')) return t('discover.friend.readMany', { names })
      if (all('reading')) return t('discover.friend.readingMany', { names })
      if (all('wants')) return t('discover.friend.wantsMany', { names })
    }

    const name = first.user.displayName
    if (first.kind === 'reading' && first.page) return t('discover.friend.readingPage', { name, page: first.page })
    if (first.kind !== 'rated') return t(`discover.friend.${first.kind}`, { name })
    const [given, count] = stars(first.rating)
    return t('discover.friend.rated', { name, ...given }, count)
  }

  const pagesText = (pages: number | null) => pages ? t('discover.pages', { n: formatCount(pages, locale.value) }) : ''

  const authorPagesLine = (book: Book) => [authorNames(book), pagesText(book.pages)].filter(Boolean).join(' · ')

  const ratingFactsLine = ({ averageRating, pages, firstPublished }: Book) => [
    averageRating && `★ ${formatOneDecimal(averageRating, locale.value)}`,
    pagesText(pages),
    formatYear(firstPublished, locale.value),
  ].filter(Boolean).join(' · ')

  /** Returns the note for a book in a bestseller list. */
  function bestsellerNote(
    { myStatus, myRating, new: isNew, genre }: BestsellerTip, listGenre: Genre | null, onList: boolean,
  ): string {
    if (onList) return t('discover.onList')
    if (myStatus === 'read' && myRating) {
      const [given, count] = stars(myRating)
      return t('discover.bestsellers.gaveStars', given, count)
    }
    if (listGenre) {
      if (isNew) return t('discover.bestsellers.newInTop')
      return t('discover.bestsellers.popularIn', { genre: genreName(listGenre) })
    }
    return genre ? genreName(genre) : ''
  }

  return {
    t, locale, genreName, list, numberWord, capitalizedNumberWord, stars, pagesText,
    reasonText, friendActivityText, authorPagesLine, ratingFactsLine, bestsellerNote,
  }
}

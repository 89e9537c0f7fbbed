/*
 * Turns the loaded reasons for a recommendation into up to four rows for display. Each row is
 * computed separately from the same getter, so it follows when other reasons arrive, and becomes
 * null when its part is missing. Wording for genres and ratings comes from useTipTexts, which
 * keeps it the same as on the tips.
 */
import { computed } from 'vue'
import type { DiscoverWhy, FriendEntry } from '@contract/records'
import { nounInSentence } from '@/utils/texts/capitals'
import { formatOneDecimal } from '@/utils/texts/numbers'
import { useTipTexts } from '../tips/useTipTexts'

type SimilarBook = NonNullable<DiscoverWhy['resembles']>

/** Returns the reasons for a tip, each with a title and a text. Missing reasons are null. */
export function useWhyRows(why: () => DiscoverWhy | null) {
  const { t, locale, genreName, joinList, capitalizedNumberWord, ratingParams } = useTipTexts()

  const genres = computed(() => {
    const matchingGenres = why()?.genres ?? []
    const count = matchingGenres.length
    // An empty list of genres counts as a missing reason, so no row with an empty title appears.
    if (!count) return null
    return {
      title: joinList(matchingGenres.map(genreName)),
      sub: t('discover.why.genresSub', { word: capitalizedNumberWord(count) }, count === 1 ? 1 : 2),
    }
  })

  const resembles = computed(() => {
    const similarBook = why()?.resembles
    if (!similarBook) return null
    // The second line joins the reader's own status with what the books have in common. The latter
    // can be empty and is then dropped together with its space.
    return {
      similarBook,
      title: t('discover.why.resembles', { title: similarBook.work.title }),
      sub: [ownStatusText(similarBook), similarityText(similarBook)].filter(Boolean).join(' '),
    }
  })

  function ownStatusText({ myRating, status }: SimilarBook): string {
    // A rating says more than the status and comes first. Any status other than "tbr" and
    // "reading" is worded as read.
    if (myRating) return t('discover.why.myStars', ...ratingParams(myRating))
    if (status === 'tbr') return t('discover.why.onYourList')
    return t(status === 'reading' ? 'discover.why.youReading' : 'discover.why.youRead')
  }

  function similarityText({ sameAuthor, authors: [author], sharedGenres }: SimilarBook): string {
    // The same author outweighs shared genres, and only the first author is named. If no author is
    // listed, the genres are used.
    if (sameAuthor && author) return t('discover.why.sameAuthor', { author: author.name })
    if (!sharedGenres.length) return ''
    const names = sharedGenres.map(genre => nounInSentence(genreName(genre), locale.value))
    return t('discover.why.alsoGenres', { list: joinList(names) })
  }

  const friend = computed(() => {
    const [firstFriend] = why()?.friends ?? []
    if (!firstFriend) return null
    const { user, kind } = firstFriend
    // For a rated book the title only says that the friend read it, because the stars follow in
    // the line below.
    return {
      user,
      title: t(`discover.friend.${kind === 'rated' ? 'read' : kind}`, { name: user.displayName }),
      sub: friendDetailText(firstFriend),
    }
  })

  function friendDetailText({ user: { displayName: name }, kind, page, rating }: FriendEntry): string {
    switch (kind) {
      case 'wants': return t('discover.why.friendWants', { name })
      case 'reading':
        // A missing page number, or 0, selects the text without a page.
        return page ? t('discover.why.friendReading', { page }) : t('discover.why.friendReadingNoPage')
      case 'rated': {
        const [ratingValues, pluralCount] = ratingParams(rating)
        return t('discover.why.friendRated', { name, ...ratingValues }, pluralCount)
      }
      case 'recommended': return t('discover.why.friendRecommended', { name })
      default: return t('discover.why.friendRead', { name })
    }
  }

  const readers = computed(() => {
    const similarReaders = why()?.readersLikeYou
    if (!similarReaders) return null
    return {
      averageRating: formatOneDecimal(similarReaders.rating, locale.value),
      title: t('discover.why.readers'),
      sub: t('discover.why.readersSub', similarReaders.readers),
    }
  })

  return { genres, resembles, friend, readers }
}

import { computed } from 'vue'
import type { DiscoverWhy, FriendEntry } from '@contract/records'
import { nounInSentence } from '@/utils/texts/capitals'
import { formatOneDecimal } from '@/utils/texts/numbers'
import { useTipTexts } from '../tips/useTipTexts'

/** Returns the reasons for a tip, each with a title and a text. */
export function useWhyRows(why: () => DiscoverWhy | null) {
  const { t, locale, genreName, list, capitalizedNumberWord, stars } = useTipTexts()

  const genres = computed(() => {
    const chosen = why()?.genres ?? []
    return chosen.length ? {
      title: list(chosen.map(genreName)),
      sub: t('discover.why.genresSub', { word: capitalizedNumberWord(chosen.length) }, Math.min(2, chosen.length)),
    } : null
  })

  const resembles = computed(() => {
    const ownBook = why()?.resembles
    return ownBook ? {
      own: ownBook,
      title: t('discover.why.resembles', { title: ownBook.work.title }),
      sub: [ownStatus(ownBook), inCommon(ownBook)].filter(Boolean).join(' '),
    } : null
  })

  type Resembled = NonNullable<DiscoverWhy['resembles']>

  function ownStatus({ myRating, status }: Resembled): string {
    if (myRating) return t('discover.why.myStars', ...stars(myRating))
    if (status === 'tbr') return t('discover.why.onYourList')
    return t(status === 'reading' ? 'discover.why.youReading' : 'discover.why.youRead')
  }

  function inCommon({ sameAuthor, authors: [author], sharedGenres }: Resembled): string {
    if (sameAuthor && author) return t('discover.why.sameAuthor', { author: author.name })
    if (!sharedGenres.length) return ''
    const names = sharedGenres.map(genre => nounInSentence(genreName(genre), locale.value))
    return t('discover.why.alsoGenres', { list: list(names) })
  }

  const friend = computed(() => {
    const [entry] = why()?.friends ?? []
    return entry ? {
      user: entry.user,
      title: t(`discover.friend.${entry.kind === 'rated' ? 'read' : entry.kind}`, { name: entry.user.displayName }),
      sub: friendLine(entry),
    } : null
  })

  function friendLine({ user: { displayName: name }, kind, page, rating }: FriendEntry): string {
    switch (kind) {
      case 'wants': return t('discover.why.friendWants', { name })
      case 'reading':
        return page ? t('discover.why.friendReading', { page }) : t('discover.why.friendReadingNoPage')
      case 'rated': {
        const [given, count] = stars(rating)
        return t('discover.why.friendRated', { name, ...given }, count)
      }
      case 'recommended': return t('discover.why.friendRecommended', { name })
      default: return t('discover.why.friendRead', { name })
    }
  }

  const readers = computed(() => {
    const alike = why()?.readersLikeYou
    return alike ? {
      mean: formatOneDecimal(alike.rating, locale.value),
      title: t('discover.why.readers'),
      sub: t('discover.why.readersSub', alike.readers),
    } : null
  })

  return { genres, resembles, friend, readers }
}

/*
 * Turns the social overview into one list of items that can all be drawn the same way, whether
 * they are invitations or recommendations. The list is computed, so it follows both the overview
 * and the locale. Answers go to the social store, and an item disappears only when the overview
 * changes.
 */
import { computed, type Ref } from 'vue'
import type { Book, Invitation, Person, Recommendation, SocialOverview } from '@contract/records'
import { useTranslate } from '@/i18n'
import { useSocialStore } from '@/stores/social'
import { withQuery } from '@/utils/browser/query'
import { formatDayMonth } from '@/utils/dates/dateTexts'
import { isolateBidi } from '@/utils/texts/isolateBidi'

/** An invitation or recommendation from a friend, with its two possible answers. */
export interface InboxItem {
  /**
   * Invitations join the ids of the shared read and the club, and recommendations use their own
   * id.
   */
  key: string
  kind: 'invitation' | 'recommendation'
  from: Person
  heading: string
  line: string
  book: Book | null
  /**
   * Always an action, unlike the positive answer, which opens a page for recommendations.
   */
  no: { text: string, onClick: () => void }
  /** Has either an action or the path of a page. */
  yes: { text: string, onClick?: () => void, to?: string }
}

const maxRecommendations = 2

/** Open invitations, followed by the newest recommendations. */
export function useInbox(overview: Ref<SocialOverview | null>) {
  const { t, locale } = useTranslate()
  const social = useSocialStore()

  function invitationLine({ kind, clubName, book, startsOn }: Invitation): string {
    const club = clubName ?? ''
    // Checked first, because the other club text needs a title and a date.
    const isClubWithoutBook = kind === 'club' && !book
    if (isClubWithoutBook) return t('social.g1.clubInvite', { club })
    // Reading the locale here makes the computed list update when the language changes.
    const date = startsOn ? formatDayMonth(startsOn, locale.value) : ''
    const title = book?.title ?? ''
    if (kind === 'club') return t('social.g1.clubBookInvite', { title, date, club })
    return t('social.g1.buddyInvite', { title, date })
  }

  const invitationItem = (invitation: Invitation): InboxItem => ({
    key: `${invitation.groupReadId} ${invitation.clubId}`,
    kind: 'invitation',
    from: invitation.from,
    heading: t('social.g1.invites', { name: invitation.from.displayName }),
    line: invitationLine(invitation),
    book: invitation.book,
    no: { text: t('social.g1.decline'), onClick: () => social.answer(invitation, false) },
    yes: { text: t('social.g1.accept'), onClick: () => social.answer(invitation, true) },
  })

  const recommendationItem = (
    { id, from, book, message, suggestBuddy: suggestsBuddyRead }: Recommendation,
  ): InboxItem => ({
    key: id,
    kind: 'recommendation',
    from,
    heading: t('social.g1.recommends', { name: from.displayName }),
    line: message ? `${isolateBidi(book.title)} · “${isolateBidi(message)}”` : book.title,
    book,
    no: { text: t('social.g1.later'), onClick: () => social.dismissRecommendation(id) },
    yes: suggestsBuddyRead
      ? { text: t('social.g1.readTogether'), to: withQuery('/buddy/start', { book: book.id, with: from.id }) }
      : { text: t('social.g1.view'), to: `/book/${book.id}` },
  })

  // Without an overview the list is empty. Recommendations are cut to the first two without
  // sorting, so showing the newest relies on the order in the overview.
  return computed(() => [
    ...(overview.value?.invitations ?? []).map(invitationItem),
    ...(overview.value?.recommendations ?? []).slice(0, maxRecommendations).map(recommendationItem),
  ])
}

import type { Club, Id, ReadMember } from '@contract/records'
import type { ReaderBar } from '@/components/buddy/ReaderBars.vue'
import type { TranslateText } from '@/utils/texts/textLabels'

/** Id of the signed-in reader. It is known only if they read the current book, whose readers have the field `me`. */
export const findOwnId = ({ current }: Club): Id | undefined => current?.readers.find(({ me }) => me)?.person.id

/** Members who are reading the current book. */
export const readingMembers = ({ members }: Club) =>
  members.filter(({ status, chapter }) => status === 'joined' && chapter !== null)

const initialBarCount = 3

/** Bars of the members with the most progress. If the signed-in reader is among them, their bar is first. */
export function progressBars(t: TranslateText, club: Club, showsAll: boolean): ReaderBar[] {
  const ownId = findOwnId(club)
  const isMe = ({ person }: ReadMember) => person.id === ownId
  const membersByProgress = readingMembers(club).sort((a, b) => (b.fraction ?? 0) - (a.fraction ?? 0))
  const shownMembers = showsAll ? membersByProgress : membersByProgress.slice(0, initialBarCount)
  const orderedMembers = [...shownMembers.filter(isMe), ...shownMembers.filter(member => !isMe(member))]
  return orderedMembers.map(member =>
    progressBar(t, member, isMe(member) ? t('social.you', {}) : member.person.displayName))
}

function progressBar(t: TranslateText, { person, fraction, chapter }: ReadMember, name: string): ReaderBar {
  const chapterNumber = chapter ?? 0
  return {
    key: person.id,
    name,
    fraction: fraction ?? 0,
    label: t('social.g8.chapterShort', { n: chapterNumber }),
    aria: t('social.g8.barAria', { name, n: chapterNumber }),
    avatar: { name: person.displayName, username: person.username },
  }
}

/** Whether some bars are hidden at first. */
export const hasMoreBars = (club: Club): boolean => readingMembers(club).length > initialBarCount

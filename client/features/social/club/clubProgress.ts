import type { Club, Id, ReadMember } from '@contract/records'
import type { ReaderBar } from '@/components/buddy/ReaderBars.vue'
import type { TranslateText } from '@/utils/texts/textLabels'

/** The reader's id. Only the readers of the current book are marked with `me`. */
export const findOwnId = ({ current }: Club): Id | undefined => current?.readers.find(({ me }) => me)?.person.id

/** Members who are reading the current book. */
export const readingMembers = ({ members }: Club) =>
  members.filter(({ status, chapter }) => status === 'joined' && chapter !== null)

const shownAtFirst = 3

/** Bars of the members with the most progress. If the reader is among them, their bar is first. */
export function progressBars(t: TranslateText, club: Club, showsAll: boolean): ReaderBar[] {
  const ownId = findOwnId(club)
  const isReader = ({ person }: ReadMember) => person.id === ownId
  const membersByProgress = readingMembers(club).sort((a, b) => (b.fraction ?? 0) - (a.fraction ?? 0))
  const shownMembers = showsAll ? membersByProgress : membersByProgress.slice(0, shownAtFirst)
  return [
    ...shownMembers.filter(isReader).map(reader => progressBar(t, reader, t('social.you', {}))),
    ...shownMembers.filter(member => !isReader(member))
      .map(member => progressBar(t, member, member.person.displayName)),
  ]
}

function progressBar(t: TranslateText, { person, fraction, chapter }: ReadMember, name: string): ReaderBar {
  const n = chapter ?? 0
  return {
    key: person.id,
    name,
    fraction: fraction ?? 0,
    label: t('social.g8.chapterShort', { n }),
    aria: t('social.g8.barAria', { name, n }),
    avatar: { name: person.displayName, username: person.username },
  }
}

/** Whether some bars are hidden at first. */
export const hasMoreBars = (club: Club): boolean => readingMembers(club).length > shownAtFirst

import type { Club, Id } from '@contract/records'
import type { ReaderBar } from '@/components/buddy/ReaderBars.vue'
import type { TranslateText } from '@/utils/texts/textLabels'

/** The reader's id. Only the readers of the current book are marked with `me`. */
export const findOwnId = ({ current }: Club): Id | undefined => current?.readers.find(({ me }) => me)?.person.id

/** Members who are reading the current book. */
export const readingMembers = ({ members }: Club) =>
  members.filter(({ status, chapter }) => status === 'joined' && chapter !== null)

const shownAtFirst = 3

/** Bars of the members with the most progress. If the reader is among them, their bar is first. */
export function progressBars(t: TranslateText, club: Club, all: boolean): ReaderBar[] {
  const ownId = findOwnId(club)
  const furthest = readingMembers(club).sort((a, b) => (b.fraction ?? 0) - (a.fraction ?? 0))
    .slice(0, all ? undefined : shownAtFirst)
  const isOwn = ({ person }: { person: { id: Id } }) => person.id === ownId
  return [...furthest.filter(isOwn), ...furthest.filter(member => !isOwn(member))].map(member => {
    const { person: { id, displayName, username }, fraction, chapter } = member
    const name = isOwn(member) ? t('social.you', {}) : displayName
    return {
      key: id,
      name,
      fraction: fraction ?? 0,
      label: t('social.g8.chapterShort', { n: chapter ?? 0 }),
      aria: t('social.g8.barAria', { name, n: chapter ?? 0 }),
      avatar: { name: displayName, username },
    }
  })
}

/** Whether some bars are hidden at first. */
export const hasMoreBars = (club: Club): boolean => readingMembers(club).length > shownAtFirst

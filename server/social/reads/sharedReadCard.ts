import type { CardReader, Day, Id, ReadCard } from '@contract/records'
import { chaptersOfWeek, daysLeftOn, targetOn, weekOn, weeksOf } from './schedule'
import { isFinishedByAll, isParticipant, participantsOf, type SharedRead } from './sharedReads'

export function buildSharedReadCard(read: SharedRead, viewer: Id, today: Day): ReadCard {
  const target = targetOn(read, today, read.pages)
  const visibleMembers = read.members.filter(member => !member.hidden)
  const readers = visibleMembers.filter(isParticipant).map(({ person, chapter, fraction, finished }) => ({
    me: person.id === viewer,
    person,
    chapter,
    fraction,
    finished,
    reached: target.targetChapter !== null && chapter >= target.targetChapter,
  }))
  const partners = readers.filter(reader => !reader.me)
  const stopped = visibleMembers.filter(member =>
    member.joinedOn && !isParticipant(member) && member.person.id !== viewer)
  return {
    id: read.id,
    kind: read.kind,
    clubId: read.clubId,
    clubName: read.clubName,
    book: read.book,
    readers: [...readers.filter(reader => reader.me), ...partners],
    partners: partners.map(partner => partner.person),
    stopped: stopped.map(member => member.person),
    finished: isFinishedByAll(read),
    startsOn: read.startsOn,
    week: weekOn(read, today),
    weeks: weeksOf(read),
    ...target,
    paceEnabled: read.paceEnabled,
    chaptersPerWeek: read.chaptersPerWeek,
    lockChapters: read.lockChapters,
    ...(read.kind === 'club' ? clubFigures(read, today) : noClubFigures),
  }
}

type ClubFigures = Pick<ReadCard, 'weekFrom' | 'weekTo' | 'daysLeft' | 'averageFraction' | 'averageChapter'>

const noClubFigures: ClubFigures = {
  weekFrom: null, weekTo: null, daysLeft: null, averageFraction: null, averageChapter: null,
}

function clubFigures(read: SharedRead, today: Day): ClubFigures {
  const { from, to } = chaptersOfWeek(read, Math.max(1, weekOn(read, today)))
  const readers = participantsOf(read)
  return {
    weekFrom: from,
    weekTo: to,
    daysLeft: daysLeftOn(read, today),
    averageFraction: mean(readers, 'fraction'),
    averageChapter: mean(readers, 'chapter'),
  }
}

function mean(readers: readonly Pick<CardReader, 'fraction' | 'chapter'>[], figure: 'fraction' | 'chapter') {
  return readers.length ? readers.reduce((sum, reader) => sum + reader[figure], 0) / readers.length : null
}

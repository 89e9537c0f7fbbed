/*
 * Turns a loaded shared read into the card that one viewer sees on a given day. The schedule
 * functions supply the weeks and targets, and the member list is split into readers, partners and
 * people who have stopped. Hidden members are dropped from these lists, while the check for a
 * finished read and the club averages start from the whole shared read.
 */
import type { CardReader, Day, Id, ReadCard } from '@contract/records'
import { chaptersOfWeek, daysLeftOn, targetOn, weekOn, weeksOf, type Target } from './schedule'
import { isFinishedByAll, isReadingOrFinished, participantsOf, type Member, type SharedRead } from './sharedReads'

export function buildSharedReadCard(sharedRead: SharedRead, viewer: Id, today: Day): ReadCard {
  const target = targetOn(sharedRead, today, sharedRead.pages)
  const visibleMembers = sharedRead.members.filter(member => !member.hidden)
  const readers = visibleMembers.filter(isReadingOrFinished).map(member => buildCardReader(member, viewer, target))
  const partners = readers.filter(reader => !reader.me)
  // The viewer is never listed here, even after stopping. Without a joining date, a member was
  // only invited and has nothing to stop.
  const stopped = visibleMembers.filter(member =>
    member.joinedOn && !isReadingOrFinished(member) && member.person.id !== viewer)
  return {
    id: sharedRead.id,
    kind: sharedRead.kind,
    clubId: sharedRead.clubId,
    clubName: sharedRead.clubName,
    book: sharedRead.book,
    readers: [...readers.filter(reader => reader.me), ...partners],
    partners: partners.map(partner => partner.person),
    stopped: stopped.map(member => member.person),
    hasOpenInvitation: visibleMembers.some(({ status }) => status === 'invited'),
    finished: isFinishedByAll(sharedRead),
    startsOn: sharedRead.startsOn,
    week: weekOn(sharedRead, today),
    weeks: weeksOf(sharedRead),
    ...target,
    paceEnabled: sharedRead.paceEnabled,
    chaptersPerWeek: sharedRead.chaptersPerWeek,
    lockChapters: sharedRead.lockChapters,
    ...(sharedRead.kind === 'club' ? clubFigures(sharedRead, today) : noClubFigures),
  }
}

function buildCardReader(member: Member, viewer: Id, { targetChapter }: Target): CardReader {
  const { person, chapter, fraction, finished } = member
  // Without a weekly pace there is no target, so nobody counts as having reached it.
  const reached = targetChapter !== null && chapter >= targetChapter
  return { me: person.id === viewer, person, chapter, fraction, finished, reached }
}

/**
 * Has the same keys as the club figures, so that both kinds of card have the same shape.
 */
const noClubFigures = { weekFrom: null, weekTo: null, daysLeft: null, averageFraction: null, averageChapter: null }

function clubFigures(sharedRead: SharedRead, today: Day) {
  // Week 0, before the start, would give chapters -5 to 0 at six per week, so week 1 is used
  // instead.
  const { from, to } = chaptersOfWeek(sharedRead, Math.max(1, weekOn(sharedRead, today)))
  const readers = participantsOf(sharedRead)
  return {
    weekFrom: from,
    weekTo: to,
    daysLeft: daysLeftOn(sharedRead, today),
    averageFraction: mean(readers, 'fraction'),
    averageChapter: mean(readers, 'chapter'),
  }
}

function mean(readers: readonly Pick<CardReader, 'fraction' | 'chapter'>[], figure: 'fraction' | 'chapter') {
  // An empty list gives null, since dividing by zero would give NaN. The mean isn't rounded:
  // chapters 6 and 9 give 7.5.
  return readers.length ? readers.reduce((sum, reader) => sum + reader[figure], 0) / readers.length : null
}

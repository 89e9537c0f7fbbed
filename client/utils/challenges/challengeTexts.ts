/*
 * Turns the data of challenges into labels, which are message keys with parameters, and into data
 * for summaries and charts. Nothing is translated here: the caller passes the labels to the
 * translator, so they don't depend on the language. Names and months are the exception, because
 * they are formatted for a given locale. Where several texts could apply, the order of the checks
 * decides, such as a completed challenge before its kind.
 */
import type { BingoTemplate, ChallengeKind, Locale, Season } from '@contract/keys'
import type { ChallengeSummary, CountPart, Day, Person, SeasonTask } from '@contract/records'
import type { MessageKey } from '@/locales/keys'
import { monthNames } from '../dates/dateTexts'
import { joinNames } from '../texts/joinNames'
import type { TextLabel } from '../texts/textLabels'

/**
 * Title for a kind that has no case of its own in `challengeTitle`.
 */
const anyChallengeKey = 'challenges._'

/** Returns the reader's own title of a challenge, or the name of its kind. */
export function challengeTitle(
  { kind, template, title, total, year }: Pick<ChallengeSummary, 'kind' | 'template' | 'title' | 'total' | 'year'>,
  season: Season,
): TextLabel {
  // Comes before the kind, so a reader's own title also replaces the name of a bingo card or a
  // yearly goal. An empty title falls through.
  if (title) return { key: 'challenges.kind.custom', params: { title } }
  switch (kind) {
    case 'count': return total > 0
      ? { key: 'challenges.kind.count', params: { n: total, year } }
      : { key: 'challenges.kind.countNoGoal', params: { year } }
    case 'bingo': return { key: bingoTitleKey(template, season) }
    case 'abc': case 'color': case 'genre': return { key: `challenges.kind.${kind}` }
    default: return { key: anyChallengeKey }
  }
}

/**
 * The season comes from the caller, not from the challenge. A card without a template gets the
 * plain bingo name.
 */
function bingoTitleKey(template: BingoTemplate | null, season: Season): MessageKey {
  if (template === 'season') return `challenges.kind.bingoSeason.${season}`
  return template === 'custom' ? 'challenges.kind.bingoCustom' : 'challenges.kind.bingo'
}

/** Returns the progress of a challenge. */
export function challengeSubtitle(
  { kind, status, done, total, onTrack, lines }:
  Pick<ChallengeSummary, 'kind' | 'status' | 'done' | 'total' | 'onTrack'> & Partial<Pick<ChallengeSummary, 'lines'>>,
): TextLabel {
  const params = { done, total }
  // Has to come before the kinds. Otherwise, a completed count challenge would still be described
  // as on track or behind.
  if (status === 'completed') return { key: 'challenges.sub.completed', params }
  switch (kind) {
    case 'count':
      // `n` stands beside `params` and selects the plural form: "1 book read", but "3 books read".
      if (total <= 0) return { key: 'challenges.sub.countNoGoal', params, n: done }
      return { key: onTrack ? 'challenges.sub.countOnTrack' : 'challenges.sub.countBehind', params }
    case 'abc': case 'color': case 'genre': return { key: `challenges.sub.${kind}`, params }
    // Here the plural form follows the full lines, not the books. Missing lines count as 0, which
    // reads "no full line".
    case 'bingo': return { key: 'challenges.sub.bingo', params, n: lines ?? 0 }
    default: return { key: 'challenges.sub.plain', params }
  }
}

/** Describes how many books the reader will finish at the current pace. */
export function countForecast(
  { onTrack, forecast, ahead }: Pick<CountPart, 'onTrack' | 'forecast' | 'ahead'>,
): { title: TextLabel, sub: TextLabel } {
  return {
    title: { key: onTrack ? 'challenges.count.onTrackFor' : 'challenges.count.headingFor', params: { n: forecast } },
    sub: scheduleText(ahead),
  }
}

function scheduleText(booksAhead: number): TextLabel {
  if (booksAhead > 0) return { key: 'challenges.count.ahead', n: booksAhead }
  // The message already says "behind", so −2 is passed on as 2.
  if (booksAhead < 0) return { key: 'challenges.count.behind', n: -booksAhead }
  return { key: 'challenges.count.exact' }
}

export const seasonTaskTitle = ({ key, target }: Pick<SeasonTask, 'key' | 'target'>): TextLabel =>
  ({ key: `challenges.season.task.${key}`, params: { n: target } })

/**
 * Prefers the book that completed the task to the date, and the date to a plain "done". An open
 * task shows its figures, except `together`, which only shows whether it is running.
 */
export function seasonTaskText(
  { key, done, bookTitle, doneOn, running, progress, target }: SeasonTask, formatDate: (day: Day) => string,
): TextLabel {
  if (done) {
    if (bookTitle) return { key: 'challenges.season.doneWith', params: { title: bookTitle } }
    return doneOn
      ? { key: 'challenges.season.doneOn', params: { date: formatDate(doneOn) } }
      : { key: 'challenges.season.done' }
  }
  if (key === 'together') return { key: `challenges.season.${running ? 'togetherRunning' : 'together'}` }
  return { key: 'challenges.sub.plain', params: { done: progress, total: target } }
}

/** Progress of a task, from 0 to 1. */
export function seasonTaskProgress({ key, done, running, progress, target }: SeasonTask): number {
  // Checked first, so a finished task is full even if its progress is below the target or it is
  // still marked as running.
  if (done) return 1
  // This task isn't measured by its figures, so a running one is shown as half done.
  if (key === 'together' && running) return 0.5
  // Progress can exceed the target: 90 of 60 would be 1.5 and is limited to 1.
  return target > 0 ? Math.min(1, progress / target) : 0
}

/** Summarises the participants, the first three by name. */
export function participantsSummary(
  participants: readonly { user: Pick<Person, 'displayName'>, done: number, total: number }[],
  locale: Locale,
  formatCount = (done: number, total: number) => `${done}/${total}`,
): { names: string, count: number, detail: string } {
  // Limits the names and the details, while `count` below still includes everyone.
  const namedParticipants = participants.slice(0, 3)
  return {
    names: joinNames(namedParticipants.map(({ user }) => user.displayName), locale),
    count: participants.length,
    detail: namedParticipants.map(({ user, done, total }) => `${user.displayName} ${formatCount(done, total)}`).join(' · '),
  }
}

export function challengeKindColor(kind: ChallengeKind): string {
  switch (kind) {
    case 'abc': return 'var(--brand)'
    case 'bingo': return '#D9A957'
    case 'color': return '#C98FB4'
    case 'genre': return 'var(--acc)'
    default: return 'var(--pri)'
  }
}

/**
 * Narrow names are only meant for tight spaces, and several months share a letter, such as J for
 * January, June and July.
 */
export const monthLetters = (locale: string): string[] =>
  monthNames(locale, 'narrow').map(name => name.toLocaleUpperCase(locale))

/** Returns the bars of a chart with the books per month. */
export function monthBars(perMonth: readonly number[], locale: string) {
  // The long names tell apart bars with the same letter. Both lists have to be in the same order,
  // because they are matched by index.
  const names = monthNames(locale, 'long')
  return monthLetters(locale).map((label, month) => {
    // Months missing at the end of the list count as 0, so the chart still has all its bars. A 0
    // gets no figure on top.
    const books = perMonth[month] ?? 0
    return { label, name: names[month], values: [books], top: books ? String(books) : '' }
  })
}

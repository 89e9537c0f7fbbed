/*
 * Checks the date and progress arithmetic of shared reads against values worked out by hand. Most
 * cases start from one 30-chapter plan and one reading on page 95 of 300, and override only the
 * fields that matter to them. Days are passed in as strings, so no result depends on the clock.
 * The expected numbers belong together: changing the plan's start, length or pace shifts weeks,
 * targets, states and topics alike.
 */
import { describe, expect, it, test } from 'vitest'
import {
  findCountedReading, daysLeftOn, progressOf, targetOn, timeline, topicsOf, weekOn, type SharedReadPlan, type Reading,
} from './schedule'

/** Five weeks with 6 chapters each, from Monday, 3 March, to Sunday, 6 April. */
const plan: SharedReadPlan = {
  kind: 'buddy', startsOn: '2025-03-03', chapterCount: 30, chaptersPerWeek: 6, paceEnabled: true, lockChapters: true,
}
const reading: Reading = {
  id: 'x', page: 95, percent: 32, pages: 300, finished: false, finishedSinceInvited: false, finishedSinceJoined: false,
  startedOn: '2025-03-03', finishedOn: null, newest: true,
}

// Week 1 covers 3 to 9 March, so the 9th has one day left and the 10th starts week 2. Before the
// start the week is 0, but the target is already that of week 1: chapter 6, page 300 * 6 / 30 =
// 60. After the end, week and target stay at their last values and only the days left become null.
test.each([
  ['2025-03-02', 0, 6, 60, null],
  ['2025-03-03', 1, 6, 60, 7],
  ['2025-03-09', 1, 6, 60, 1],
  ['2025-03-10', 2, 12, 120, 7],
  ['2025-04-06', 5, 30, 300, 1],
  ['2025-04-20', 5, 30, 300, null],
])('on %s, the schedule is in week %i, with chapter %i and page %i as target and %s days left', (today, week, targetChapter, targetPage, daysLeft) => {
  expect([weekOn(plan, today), daysLeftOn(plan, today)]).toEqual([week, daysLeft])
  expect(targetOn(plan, today, 300)).toEqual({ targetChapter, targetPage, targetFraction: targetChapter / 30 })
})

test('the target page lies in the target chapter for every book length', () => {
  // With one chapter per week, 20 April falls in week 7, so the target is chapter 7 or the last
  // chapter of a shorter book. For 8 pages and 10 chapters the target page is 5.6 rounded up to 6,
  // which counts as chapter 7; page 5 would only count as chapter 6.
  for (let pages = 1; pages < 400; pages += 7) {
    for (let chapterCount = 1; chapterCount < 60; chapterCount += 3) {
      const free = { ...plan, chapterCount, chaptersPerWeek: 1 }
      const { targetChapter, targetPage } = targetOn(free, '2025-04-20', pages)
      const { chapter } = progressOf({ ...reading, pages, page: Number(targetPage) }, chapterCount)
      // A page can span several chapters when a book has fewer pages than chapters, so progress
      // may exceed the target but must not fall short of it.
      expect(chapter).toBeGreaterThanOrEqual(Number(targetChapter))
    }
  }
})

// Page 95 gives 95 * 30 / 300 = 9.5, and only whole chapters count. Page 320 would give chapter
// 32, so both figures are capped. The finished flag outweighs page 0.
test.each<[string, Partial<Reading> | null, number, number]>([
  ['a reading on page 95 of 300', {}, 9, 95 / 300],
  ['a reading at 50% without a page count', { pages: null, percent: 50 }, 15, 0.5],
  ['a reading past the last page', { page: 320 }, 30, 1],
  ['a finished reading', { page: 0, percent: 0, finished: true, finishedOn: '2025-03-09' }, 30, 1],
  ['a missing reading', null, 0, 0],
])('%s counts as progress up to chapter %i', (_, change, chapter, fraction) => {
  expect(progressOf(change && { ...reading, ...change }, 30)).toMatchObject({ chapter, fraction })
})

describe('findCountedReading', () => {
  // The flags decide here, not the dates, so each fixture builds on the one before and sets one
  // more flag.
  const finished: Reading = { ...reading, finished: true, finishedOn: '2025-03-02' }
  const whenInvited: Reading = { ...finished, finishedSinceInvited: true }
  const together: Reading = { ...whenInvited, finishedSinceJoined: true, newest: false }
  const again = { ...reading, page: 3 }
  it.each<[string, Reading[], Reading | null]>([
    ['an unfinished reading', [reading], reading],
    ['nothing if the book was finished before the invitation', [finished], null],
    ['a reading finished between the invitation and joining', [whenInvited], whenInvited],
    ['a reread instead of a reading finished before joining', [{ ...whenInvited, newest: false }, again], again],
    ['the reading finished since joining instead of a later reread', [again, together], together],
  ])('as a member\'s progress, counts %s', (_, readings, expected) => {
    expect(findCountedReading(readings)).toEqual(expected)
  })
})

test('marks past weeks as done or missed, depending on the reader\'s chapter', () => {
  // 18 March is the second day of week 3. Chapter 9 covers week 1, which ends at chapter 6, but
  // not week 2, which ends at chapter 12.
  const states = (today: string, chapter: number) => timeline(plan, today, chapter).map(week => week.state)
  expect(states('2025-03-18', 9)).toEqual(['done', 'missed', 'current', 'future', 'future'])
  expect(states('2025-03-02', 9)).toEqual(Array(5).fill('future'))
  expect(states('2025-04-07', 30)).toEqual(Array(5).fill('done'))
  expect(timeline(plan, '2025-03-18', 9)[2]).toEqual({
    week: 3, state: 'current', daysLeft: 6, startsOn: '2025-03-17', from: 13, to: 18,
  })
  // Eight chapters at six per week leave a short last week, which must end at chapter 8 instead of
  // 12.
  expect(timeline({ ...plan, chapterCount: 8 }, '2025-03-18', 8).at(-1)).toMatchObject({ from: 7, to: 8 })
  expect(timeline({ ...plan, paceEnabled: false }, '2025-03-18', 9)).toEqual([])
})

test('counts weeks across months, and stays at the last week after the end of the schedule', () => {
  const short = { ...plan, startsOn: '2024-02-19', chapterCount: 3, chaptersPerWeek: 1 }
  const weeks = (today: string, chapter: number) =>
    timeline(short, today, chapter).map(({ startsOn, state }) => `${startsOn} ${state}`)
  // The date comes before progress: week 3 is still in the future although its chapter has been
  // read.
  expect(weeks('2024-03-01', 3)).toEqual(['2024-02-19 done', '2024-02-26 current', '2024-03-04 future'])
  expect(weeks('2024-04-15', 2)).toEqual(['2024-02-19 done', '2024-02-26 done', '2024-03-04 missed'])
  expect([weekOn(short, '2024-04-15'), daysLeftOn(short, '2024-04-15')]).toEqual([3, null])
})

// A club has one topic per week, which opens at the week's last chapter whatever the lock says: 6
// is within nine chapters, 12 isn't.
test.each<[string, Partial<SharedReadPlan>, number, number[]]>([
  ['1 to 9', {}, 30, [1, 2, 3, 4, 5, 6, 7, 8, 9]],
  ['for all chapters without a lock', { lockChapters: false }, 30, Array.from({ length: 30 }, (_, index) => index + 1)],
  ['for completed weeks in a club', { kind: 'club', lockChapters: false }, 5, [1]],
])('after nine chapters, a member can open conversations %s', (_, change, count, open) => {
  const topics = topicsOf({ ...plan, ...change })
  expect(topics).toHaveLength(count)
  expect(topics.filter(topic => topic.opensAtChapter <= 9).map(topic => topic.topic)).toEqual(open)
})

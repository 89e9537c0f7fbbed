/*
 * Checks how the status of a day and a session that isn't counted in it yet combine into the
 * stamp, its place in the streak and the minutes still missing.
 */
import { expect, test } from 'vitest'
import { stampNews } from './stampNews'

const today = { minutesLeft: 2, stamped: false, currentStreak: 4 }
/**
 * No minutes left and no stamp means that a single page is enough, so 30 minutes without a turned
 * page earn nothing.
 */
const onePage = { ...today, minutesLeft: 0 }
const stamped = { minutesLeft: 0, stamped: true, currentStreak: 5 }

test.each([
  ['the session fills up what was missing', today, { minutes: 3, turned: false }, { earned: true, day: 5 }],
  ['it isn\'t enough', today, { minutes: 1, turned: true }, { earned: false, left: 1 }],
  ['the server has counted it already', today, { minutes: 0, turned: true }, { earned: false, left: 2 }],
  ['the day was stamped before', stamped, { minutes: 0, turned: false }, { earned: true, day: 5 }],
  ['a page is enough, and none was read', onePage, { minutes: 30, turned: false }, { earned: false }],
  ['a page is enough', onePage, { minutes: 0, turned: true }, { earned: true, day: 5 }],
  ['nothing is known of the day', undefined, { minutes: 21, turned: false }, { earned: true, day: 1 }],
])('%s', (_, day, unsaved, news) => {
  expect(stampNews(day, unsaved)).toMatchObject(news)
})

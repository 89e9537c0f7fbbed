/*
 * Checks how a day gets its stamp, from the choice of design and the placement derived from the
 * date to the cells of the month's card. The last test merges a stamp earned offline into a card
 * from the server, which must happen at most once.
 */
import { expect, test } from 'vitest'
import type { DayStamp, StampMonth, TodayStatus } from '@contract/records'
import { dayStampKind, stampJitter, stampKind, stampMonthGrid, addTodaysStamp } from './stampDays'

test.for([
  ['roman', '2025-12-03', 'romance'],
  ['scifi', '2025-12-03', 'scifi'],
  [null, '2025-12-03', 'winter'],
  [null, '2025-08-31', 'summer'],
  [null, null, 'basis'],
] as const)('a stamp of the kind %s on %s has the design "%s"', ([kind, date, design]) => expect(stampKind(kind, date)).toBe(design))

test('a day off has its own stamp', () => {
  expect(dayStampKind({ date: '2025-03-01', minutes: 0, state: 'freeze', kind: 'scifi' })).toBe('freeze')
})

test('the stamp of a day always has the same position and rotation', () => {
  // The opacity is the top of its range: (80 + 12) / 100, as the remainder of 13 is at most 12.
  expect(stampJitter('2024-09-01')).toEqual({ rotate: 7.4, dx: -0.1, dy: 1.1, seed: 1, opacity: 0.92 })
})

// September 2024 starts on a Sunday, the last column, so 6 empty cells and 30 days make 36.
test.for([['2024-09', 6, 36], ['2025-02', 5, 33], ['2024-07', 0, 31]] as const)(
  'the stamp card of %s starts with %i empty cells, and has %i cells', ([month, blanks, cells]) => {
    const grid = stampMonthGrid(month)
    expect(grid).toHaveLength(cells)
    expect(grid[blanks]).toEqual({ date: `${month}-01`, day: 1 })
  },
)

test('adds a stamp that was earned offline to the stamp card', () => {
  const card = (days: [DayStamp['state'], number][], figures: Partial<StampMonth>) => ({
    days: days.map(([state, minutes], index) => ({ date: `2025-03-0${index + 1}`, state, minutes, kind: null })), ...figures,
  }) as StampMonth
  // The second day already has minutes but no stamp, so the merge must replace its 5 minutes with
  // 20, not add them.
  const told = card([['stamp', 30], ['none', 5]], { stampsInMonth: 1, currentStreak: 1, longestStreak: 1 })
  const today = { date: '2025-03-02', minutes: 20, stamped: true, currentStreak: 2 } as TodayStatus
  const withToday = card([['stamp', 30], ['stamp', 20]], { stampsInMonth: 2, currentStreak: 2, longestStreak: 2 })
  expect(addTodaysStamp(today, told)).toEqual(withToday)
  // `toBe` requires the same card object back, so the count of stamps can't rise twice.
  expect(addTodaysStamp(today, withToday), 'a stamp that the server already knows isn\'t added').toBe(withToday)
  expect(addTodaysStamp({ ...today, stamped: false }, told)).toBe(told)
})

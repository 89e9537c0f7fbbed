import { expect, test } from 'vitest'
import { dayStampKind, stampJitter, stampKind, stampMonthGrid } from './stampDays'

test.for([
  ['roman', '2025-12-03', 'romance'],
  ['scifi', '2025-12-03', 'scifi'],
  [null, '2025-12-03', 'winter'],
  [null, '2025-08-31', 'summer'],
  [null, null, 'basis'],
] as const)('the stamp of %s on %s is %s', ([kind, date, design]) => expect(stampKind(kind, date)).toBe(design))

test('a day off has its own stamp', () => {
  expect(dayStampKind({ date: '2025-03-01', minutes: 0, state: 'freeze', kind: 'scifi' })).toBe('freeze')
})

test('a day keeps the hand that stamped it', () => {
  expect(stampJitter('2024-09-01')).toEqual({ rotate: 7.4, dx: -0.1, dy: 1.1, seed: 1, opacity: 0.92 })
})

test.for([['2024-09', 6, 36], ['2025-02', 5, 33], ['2024-07', 0, 31]] as const)(
  '%s begins after %i blanks', ([month, blanks, cells]) => {
    const grid = stampMonthGrid(month)
    expect(grid).toHaveLength(cells)
    expect(grid[blanks]).toEqual({ date: `${month}-01`, day: 1 })
  },
)

import { expect, it } from 'vitest'
import type { Status } from '@contract/keys'
import type { ImportedRow } from '../db/schema'
import type { ReadingFacts } from './importedReadings'
import { mergeReadings } from './mergeReadings'

type ReadingLabel = [status: Status, ...finished: (string | null)[]]

/** With four stars, as a file of a service tells it. */
const row = ([status, ...finished]: ReadingLabel): ImportedRow => ({
  title: 'Tide', authors: [], isbn: null, status, rating: 4, addedOn: '2020-01-01', format: 'paper', review: '',
  readings: finished.map(finishedOn => ({ startedOn: null, finishedOn })),
})

/** On the shelves since January. */
const reading = (
  [status, finishedOn = null]: ReadingLabel, rereadIndex: number, otherFields: Partial<ReadingFacts> = {},
): ReadingFacts => ({
  id: `reading ${rereadIndex}`, rereadIndex, status, startedOn: null, finishedOn, toldDays: [], addedOn: '2025-01-01',
  rating: null, format: null, pageCount: null, review: null, ...otherFields,
})

const untouched = { untouched: true }
const startedInMarch = { startedOn: '2025-03-01' }

it.each<[string, ReadingLabel[], Partial<ReadingFacts>, ReadingLabel, string[]]>([
  ['waited and was read', [['tbr']], {}, ['read', '2019-05-01'], ['read 2019-05-01 ****']],
  ['waited and is being read', [['tbr']], {}, ['reading'], ['reading ****']],
  ['waited and was given up', [['tbr']], {}, ['dnf'], ['dnf ****']],
  ['waits to be read once more', [['tbr']], {}, ['tbr', '2019-05-01'], ['read 2019-05-01 ****', 'tbr']],
  ['waits again after it was read', [['read', '2024-05-01'], ['tbr']], {}, ['read', '2019-05-01'],
    ['read 2019-05-01 ****', 'read 2024-05-01', 'tbr']],
  ['was finished since', [['reading']], {}, ['read', '2025-02-01'], ['read 2025-02-01 ****']],
  ['was paused and finished since', [['paused']], {}, ['read', '2025-02-01'], ['read 2025-02-01 ****']],
  ['was read before it came', [['reading']], {}, ['read', '2024-02-01'], ['read 2024-02-01 ****', 'reading']],
  ['was read before it was begun', [['reading']], startedInMarch, ['read', '2025-02-01'], ['read 2025-02-01 ****', 'reading']],
  ['was read twice since', [['reading']], {}, ['read', '2024-02-01', '2025-02-01'], ['read 2024-02-01', 'read 2025-02-01 ****']],
  ['was read, and is read again', [['reading']], {}, ['reading', '2025-02-01'], ['read 2025-02-01 ****', 'reading']],
  ['was begun again elsewhere, and finished here', [['read', '2019-02-01'], ['read', '2025-02-01']], {},
    ['reading', '2019-02-01'], ['read 2019-02-01 ****', 'read 2025-02-01']],
  ['was read some day', [['reading']], {}, ['read'], ['read ****', 'reading']],
  ['came from a file, and was read some day', [['reading']], untouched, ['read'], ['read ****']],
  ['was finished here', [['read', '2025-02-01']], {}, ['read', '2025-02-02'], ['read 2025-02-01 ****']],
  ['was finished here, and again elsewhere', [['read', '2024-02-01']], {}, ['read', '2024-02-01', '2025-02-01'],
    ['read 2024-02-01', 'read 2025-02-01 ****']],
  ['was finished here, and years before', [['read', '2025-02-01']], {}, ['read', '2014-02-01'],
    ['read 2014-02-01 ****', 'read 2025-02-01']],
  ['was finished on a day that was put right since', [['read', '2025-02-01']], { toldDays: ['2014-02-01'] },
    ['read', '2014-02-01'], ['read 2025-02-01 ****']],
  ['was finished on a day that was put right since, and at the right one', [['read', '2025-02-01']],
    { toldDays: ['2014-02-01'] }, ['read', '2014-02-03', '2025-02-01'], ['read 2014-02-03', 'read 2025-02-01 ****']],
  ['was finished on a day that was taken away since', [['read']], { toldDays: ['2014-02-01'] }, ['read', '2014-02-01'],
    ['read ****']],
  ['is read again since its end was taken back', [['reading']], { toldDays: ['2025-02-01'] }, ['read', '2025-02-01'],
    ['reading']],
  ['was read twice in a month', [['read', '2025-02-01'], ['read', '2025-02-20']], {}, ['read', '2025-01-25', '2025-02-12'],
    ['read 2025-02-01', 'read 2025-02-20 ****']],
  ['was read three times, once on a day that nobody knows', [['read'], ['read', '2024-02-01']], {},
    ['read', '2014-02-01', '2019-02-01', '2024-02-03'], ['read 2014-02-01', 'read 2019-02-01', 'read 2024-02-01 ****']],
  ['was given up here', [['dnf']], {}, ['read', '2025-02-01'], ['dnf ****']],
  ['was given up here and there', [['dnf']], {}, ['dnf'], ['dnf ****']],
  ['was given up here, and read before', [['dnf']], {}, ['read', '2019-02-01'], ['read 2019-02-01 ****', 'dnf']],
  ['was given up here, and read since', [['dnf']], {}, ['read', '2025-03-01'], ['dnf', 'read 2025-03-01 ****']],
  ['was given up here long after it came', [['dnf']], { gaveUpOn: '2026-01-01' }, ['read', '2025-02-01'],
    ['read 2025-02-01 ****', 'dnf']],
  ['was given up once, and finished here', [['read', '2025-02-01']], {}, ['dnf', '2019-02-01'], ['read 2025-02-01']],
])('knows that a book %s', (_, storedLabels, storedFields, importedLabel, merged) => {
  const stored = storedLabels.map((label, index) => reading(label, index, storedFields))
  const readings = mergeReadings(stored, [row(importedLabel)])
  expect(readings.map(({ status, finishedOn, rating }) => [status, finishedOn, rating && '****'].filter(Boolean).join(' ')))
    .toEqual(merged)
  expect(readings.map(each => each.rereadIndex)).toEqual([...readings.keys()])
  expect(mergeReadings(readings, [row(importedLabel)])).toEqual(readings)
})

it('knows a reading whose end was put right, though another service tells other days of it', () => {
  const stored = reading(['read', '2025-02-01'], 0, { toldDays: ['2024-02-01'] })
  const importedRow = { ...row(['read']), readings: [{ startedOn: '2024-01-20', finishedOn: '2024-02-03' }] }
  const days = mergeReadings([stored], [importedRow]).map(({ startedOn, finishedOn }) => [startedOn, finishedOn])
  expect(days).toEqual([[null, '2025-02-01']])
})

it('leaves the start of a re-reading to that one when it has come to its end', () => {
  const stored = [reading(['read', '2024-06-10'], 0), reading(['read', '2025-02-01'], 1, { startedOn: '2024-06-01' })]
  const importedRow = { ...row(['reading']), readings: [{ startedOn: '2024-06-01', finishedOn: null }] }
  expect(mergeReadings(stored, [importedRow]).map(each => each.startedOn)).toEqual([null, '2024-06-01'])
})

/*
 * Checks how `mergeReadings` combines a book's stored readings with the rows of an import file.
 * Short labels are turned into stored readings and a file row, and the merged result is turned
 * back into labels to compare. Stored readings start without a rating and the file row has one, so
 * the stars in a result show which reading took over the row's data. Each case in the table also
 * merges its own result with the same row again, which must change nothing. Two separate tests
 * cover start dates, which the labels can't express.
 */
import { expect, it } from 'vitest'
import type { Status } from '@contract/keys'
import type { ImportedRow } from '../db/schema'
import type { ReadingFacts } from './importedReadings'
import { mergeReadings } from './mergeReadings'

/**
 * `row` makes one reading for each date, so `['read', '2024-02-01', '2025-02-01']` is a book
 * finished twice, and `['read']` a row without any readings. `reading` uses only the first date,
 * so a stored book with two readings needs two labels.
 */
type ReadingLabel = [status: Status, ...finished: (string | null)[]]

/** A row with four stars, as in an import file. */
const row = ([status, ...finished]: ReadingLabel): ImportedRow => ({
  title: 'Tide', authors: [], isbn: null, status, rating: 4, addedOn: '2020-01-01', format: 'paper', review: '',
  readings: finished.map(finishedOn => ({ startedOn: null, finishedOn })),
})

/** A stored reading that was added in January 2025. */
const reading = (
  [status, finishedOn = null]: ReadingLabel, rereadIndex: number, otherFields: Partial<ReadingFacts> = {},
): ReadingFacts => ({
  id: `reading ${rereadIndex}`, rereadIndex, status, startedOn: null, finishedOn, importedEndDays: [], addedOn: '2025-01-01',
  rating: null, format: null, pageCount: null, review: null, ...otherFields,
})

/**
 * Later than the file's finish date of 2025-02-01, which is itself later than the `addedOn` of
 * 2025-01-01. Only this start keeps the two readings apart: without it, the same finish date
 * completes the reading in progress.
 */
const startedInMarch = { startedOn: '2025-03-01' }

// The columns are the end of the test's name, the stored readings, fields added to each of them,
// the file's row and the expected labels. Close dates count as one reading, which keeps its stored
// date: 2025-02-02 in the file leaves 2025-02-01. Distant dates add a reading. `importedEndDays`
// holds finish dates that still identify a reading after its own date was changed or removed. If
// the file has several finished readings, the stars go to the last.
it.each<[string, ReadingLabel[], Partial<ReadingFacts>, ReadingLabel, string[]]>([
  ['is on the TBR and finished in the file', [['tbr']], {}, ['read', '2019-05-01'], ['read 2019-05-01 ****']],
  ['is on the TBR and in progress in the file', [['tbr']], {}, ['reading'], ['reading ****']],
  ['is on the TBR and DNF in the file', [['tbr']], {}, ['dnf'], ['dnf ****']],
  ['is on the TBR, and for a reread in the file', [['tbr']], {}, ['tbr', '2019-05-01'], ['read 2019-05-01 ****', 'tbr']],
  ['is on the TBR for a reread, and was first finished years before in the file', [['read', '2024-05-01'], ['tbr']], {}, ['read', '2019-05-01'],
    ['read 2019-05-01 ****', 'read 2024-05-01', 'tbr']],
  ['is in progress and finished in the file', [['reading']], {}, ['read', '2025-02-01'], ['read 2025-02-01 ****']],
  ['is paused and finished in the file', [['paused']], {}, ['read', '2025-02-01'], ['read 2025-02-01 ****']],
  ['is in progress, and was finished before it was added in the file', [['reading']], {}, ['read', '2024-02-01'], ['read 2024-02-01 ****', 'reading']],
  ['is in progress, and was finished before its start in the file', [['reading']], startedInMarch, ['read', '2025-02-01'], ['read 2025-02-01 ****', 'reading']],
  ['is in progress, and was finished twice in the file', [['reading']], {}, ['read', '2024-02-01', '2025-02-01'], ['read 2024-02-01', 'read 2025-02-01 ****']],
  ['is in progress, and is being reread in the file', [['reading']], {}, ['reading', '2025-02-01'], ['read 2025-02-01 ****', 'reading']],
  ['was finished twice, and is still being reread in the file', [['read', '2019-02-01'], ['read', '2025-02-01']], {},
    ['reading', '2019-02-01'], ['read 2019-02-01 ****', 'read 2025-02-01']],
  ['is in progress, and was finished on an unknown day in the file', [['reading']], {}, ['read'], ['read ****', 'reading']],
  ['was imported as in progress, and was finished on an unknown day in the file', [['reading']], { notReadSinceImport: true },
    ['read'], ['read ****']],
  ['was finished a day later in the file', [['read', '2025-02-01']], {}, ['read', '2025-02-02'], ['read 2025-02-01 ****']],
  ['was finished, and then once more in the file', [['read', '2024-02-01']], {}, ['read', '2024-02-01', '2025-02-01'],
    ['read 2024-02-01', 'read 2025-02-01 ****']],
  ['was finished, and also years before in the file', [['read', '2025-02-01']], {}, ['read', '2014-02-01'],
    ['read 2014-02-01 ****', 'read 2025-02-01']],
  ['has a corrected finish date, and the old one in the file', [['read', '2025-02-01']], { importedEndDays: ['2014-02-01'] },
    ['read', '2014-02-01'], ['read 2025-02-01 ****']],
  ['has a corrected finish date, and both dates in the file', [['read', '2025-02-01']],
    { importedEndDays: ['2014-02-01'] }, ['read', '2014-02-03', '2025-02-01'], ['read 2014-02-03', 'read 2025-02-01 ****']],
  ['has no finish date since the reader removed it, but still has it in the file', [['read']], { importedEndDays: ['2014-02-01'] }, ['read', '2014-02-01'],
    ['read ****']],
  ['is in progress since the reader reopened it, but still finished in the file', [['reading']], { importedEndDays: ['2025-02-01'] }, ['read', '2025-02-01'],
    ['reading']],
  ['was finished twice in a month, and a few days earlier each time in the file', [['read', '2025-02-01'], ['read', '2025-02-20']], {}, ['read', '2025-01-25', '2025-02-12'],
    ['read 2025-02-01', 'read 2025-02-20 ****']],
  ['was finished twice, once on an unknown day, and three times in the file', [['read'], ['read', '2024-02-01']], {},
    ['read', '2014-02-01', '2019-02-01', '2024-02-03'], ['read 2014-02-01', 'read 2019-02-01', 'read 2024-02-01 ****']],
  ['was finished on an unknown day and reread later, and has no date in the file', [['read'], ['read', '2025-02-01']], {}, ['read'],
    ['read ****', 'read 2025-02-01']],
  ['is DNF, and was finished a month later in the file', [['dnf']], {}, ['read', '2025-02-01'], ['dnf ****']],
  ['is DNF here and in the file', [['dnf']], {}, ['dnf'], ['dnf ****']],
  ['is DNF, and was finished years before in the file', [['dnf']], {}, ['read', '2019-02-01'], ['read 2019-02-01 ****', 'dnf']],
  ['is DNF, and was finished two months later in the file', [['dnf']], {}, ['read', '2025-03-01'], ['dnf', 'read 2025-03-01 ****']],
  ['is DNF, and was finished a year before that in the file', [['dnf']], { gaveUpOn: '2026-01-01' }, ['read', '2025-02-01'],
    ['read 2025-02-01 ****', 'dnf']],
  ['was finished in Ruvo, and is unread in the file', [['read', '2025-02-01']], {}, ['tbr'], ['read 2025-02-01']],
  ['is in progress in Ruvo, and unread in the file', [['reading']], {}, ['tbr'], ['reading']],
  ['was finished by an import, and is unread in the file', [['read', '2025-02-01']],
    { notReadSinceImport: true, importedEndDays: ['2025-02-01'] }, ['tbr'], ['read 2025-02-01 ****']],
  ['was finished, and was DNF years before in the file', [['read', '2025-02-01']], {}, ['dnf', '2019-02-01'], ['read 2025-02-01']],
])('merges the readings of a book that %s', (_, storedLabels, storedFields, importedLabel, merged) => {
  // The position of a label becomes the `rereadIndex`, so stored labels have to be listed in
  // reading order.
  const stored = storedLabels.map((label, index) => reading(label, index, storedFields))
  const readings = mergeReadings(stored, [row(importedLabel)])
  // Missing dates and ratings are dropped, so an unrated reading without a date is just `tbr`.
  expect(readings.map(({ status, finishedOn, rating }) => [status, finishedOn, rating && '****'].filter(Boolean).join(' ')))
    .toEqual(merged)
  // Indexes must run from 0 without gaps, even if an older reading is put first: with 2019 added
  // before a stored 2024 and a TBR entry, those two move from 0 and 1 to 1 and 2.
  expect(readings.map(each => each.rereadIndex)).toEqual([...readings.keys()])
  // Importing the same file twice must not add readings or alter any field, so whole objects are
  // compared here, not labels.
  expect(mergeReadings(readings, [row(importedLabel)])).toEqual(readings)
})

it('recognises a reading with a corrected finish date if the file has a date close to the old one', () => {
  const stored = reading(['read', '2025-02-01'], 0, { importedEndDays: ['2024-02-01'] })
  // The finish date is two days after the old one in `importedEndDays`, but a year before the
  // current one, so only the old date can link the two.
  const importedRow = { ...row(['read']), readings: [{ startedOn: '2024-01-20', finishedOn: '2024-02-03' }] }
  const days = mergeReadings([stored], [importedRow]).map(({ startedOn, finishedOn }) => [startedOn, finishedOn])
  // The start date from the file is not taken over either, although the stored one is empty.
  expect(days).toEqual([[null, '2025-02-01']])
})

it('doesn’t copy the start date of a finished reread to the reading before it', () => {
  // The file's start, 2024-06-01, is also nine days before the first reading's finish, so by its
  // dates alone it could belong to that reading, which has no start yet. The second reading
  // already has exactly this start.
  const stored = [reading(['read', '2024-06-10'], 0), reading(['read', '2025-02-01'], 1, { startedOn: '2024-06-01' })]
  const importedRow = { ...row(['reading']), readings: [{ startedOn: '2024-06-01', finishedOn: null }] }
  // Two entries also mean that the file's unfinished reading was not added as a third.
  expect(mergeReadings(stored, [importedRow]).map(each => each.startedOn)).toEqual([null, '2024-06-01'])
})

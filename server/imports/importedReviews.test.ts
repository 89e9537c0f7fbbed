/*
 * Tests how `completeReview` combines a stored review with the one in an import file, without a
 * database. Each case in the table names only what differs from shared defaults, and its last
 * entry lists the fields that should change. The cases cover both paths: reviews that are still as
 * imported, whose notes and texts may be joined, and reviews that the reader has posted, which get
 * a text only if they have none and none was removed. A separate test covers `wasOnTbr`, which is
 * false in the table.
 */
import { expect, it } from 'vitest'
import { completeReview, type EarlierReview, type ImportedReview, type StoredReview } from './importedReviews'

const reading = { id: 'reading', workId: 'work', wasOnTbr: false }
const details = { moods: [], pace: null, drivenBy: null }
const fileReview = { text: '', note: '', spoiler: false, ...details }
/**
 * Without `readingAddedAt`, the period in which a removed review may have been imported has no
 * lower limit. It ends on `postedAt`, one day after the default import day of the earlier reviews,
 * so these may count as removed once a case sets `imported` to false.
 */
const storedReview: StoredReview = {
  id: 'reading', workId: 'work', text: '', spoiler: false, ...details, visibility: 'friends', imported: true,
  readingAddedAt: null, postedAt: '2025-03-02',
}
const posted = { imported: false, visibility: 'everyone' } as const

/**
 * If `changes` is empty, the stored review must come back as it was.
 */
type Case = [
  name: string, stored: Partial<StoredReview>, review: Partial<ImportedReview>, earlier: Partial<EarlierReview>[],
  changes: Partial<StoredReview>,
]

it.each<Case>([
  ['adds a text to imported moods', { moods: ['sad'] }, { text: 'Great' }, [{ text: 'Old' }], { text: 'Great' }],
  ['keeps an imported text', { text: 'Slow start' }, { text: 'Great' }, [{ text: 'Slow start' }], {}],
  ['adds a text to an earlier note', { text: 'From Jo' }, { text: 'Great', spoiler: true }, [{ note: 'From Jo' }],
    { text: 'From Jo\n\nGreat', spoiler: true }],
  ['puts a later note before a text', { text: 'Great' }, { note: 'From Jo' }, [], { text: 'From Jo\n\nGreat' }],
  ['doesn’t repeat a note', { text: 'From Jo' }, { text: 'Great!\nFrom Jo.' }, [{ note: 'From Jo' }], { text: 'Great!\nFrom Jo.' }],
  ['doesn’t repeat a smiley', { text: ':)\n\nGreat' }, { note: ':)' }, [{ note: ':)' }], {}],
  ['keeps the first of two notes', { text: 'From Jo\n\nGreat' }, { note: 'Hyped' }, [{ note: 'From Jo' }], {}],
  ['keeps a note if the file only has moods', { text: '❤️' }, { moods: ['sad'] }, [{ note: '❤️' }], { moods: ['sad'] }],
  ['marks a text after a note if another file marks it', { text: 'From Jo\n\nHe dies.\nSad' }, { text: 'He dies.\n\nSad', spoiler: true },
    [{ note: 'From Jo' }], { spoiler: true }],
  ['marks a note if another file marks it', { text: 'He dies' }, { note: 'He dies', spoiler: true }, [], { spoiler: true }],
  ['doesn’t mark a text if another file marks a different one', { text: 'He dies' }, { text: 'He', spoiler: true }, [], {}],
  ['doesn’t mark a posted text', { ...posted, text: 'He dies' }, { text: 'He dies', spoiler: true }, [{ text: 'He dies' }], {}],
  ['keeps a posted text', { ...posted, text: 'From Jo' }, { text: 'Great' }, [{ note: 'From Jo' }], {}],
  ['adds a text for friends to public stars', posted, { text: 'Great' }, [{ note: 'From Jo' }], { text: 'Great', visibility: 'friends' }],
  ['adds a private text to private stars', { ...posted, visibility: 'private' }, { text: 'Great' }, [], { text: 'Great' }],
  ['adds no old note to posted stars', posted, { note: 'From Jo' }, [], {}],
  ['doesn’t restore a removed text', posted, { text: 'Great' }, [{ text: 'Good' }], {}],
  ['doesn’t restore a removed note', posted, { text: 'From Jo' }, [{ note: 'From Jo' }], {}],
  ['doesn’t restore removed moods', posted, { moods: ['sad'], pace: 'slow' }, [{ moods: ['sad'] }], {}],
  ['adds a text that an import has left out since the stars were posted', { ...posted, visibility: 'friends' }, { text: 'Great' },
    [{ text: 'Great', importedAt: '2025-03-03' }], { text: 'Great' }],
  ['adds a text to a reread that was begun after the import of another text', { ...posted, readingAddedAt: '2025-03-02' },
    { text: 'Great' }, [{ text: 'Good' }], { text: 'Great', visibility: 'friends' }],
])('%s', (_, stored, review, earlier, changes) => {
  const before = { ...storedReview, ...stored }
  // A case may override the day, since `each` is spread last. The day 2025-03-03 lies after
  // `postedAt`, so that text doesn't count as removed and is added.
  const earlierReviews = earlier.map(each => ({ ...fileReview, workId: 'work', importedAt: '2025-03-01', ...each }))
  const completed = completeReview(before, { ...reading, review: { ...fileReview, ...review } }, [], earlierReviews)
  expect(completed).toEqual({ ...before, ...changes })
})

it('adds a text to a note on the TBR even if no earlier import has the note', () => {
  const note = { ...storedReview, text: 'From Jo' }
  // No review here has "From Jo" as its note, so only `wasOnTbr` tells that the stored text is
  // one. Without the flag, the stored text would stay alone and "Great" would be dropped.
  const finishedReading = { ...reading, wasOnTbr: true, review: { ...fileReview, text: 'Great' } }
  expect(completeReview(note, finishedReading, [], [])).toHaveProperty('text', 'From Jo\n\nGreat')
})

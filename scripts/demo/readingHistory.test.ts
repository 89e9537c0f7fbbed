/*
 * Checks the rules that the sessions from `buildReadingHistory` keep for each demo reader on three
 * dates: pages join up, days ascend without repeats, nothing lies after today, and only a finished
 * book reaches its last page. The readings are built from the real reader data, with a fixed page
 * count in place of a lookup by title.
 */
import { expect, test } from 'vitest'
import { readers } from './readers'
import { buildReadingHistory } from './readingHistory'

/**
 * Has to differ from the `lastPage` of a current book without its own `pageCount`. With 212 here,
 * 'Great Expectations' at page 212 would count as finished.
 */
const pages = 240

// The dates put the newest possible evening session on the last day of a year, on 28 February and
// on the day before a leap day. The day also decides which weekends and days off the history
// meets, so each date gives other sessions.
test.each(['2027-01-01', '2027-03-01', '2028-02-29'])('on %s, the sessions of each demo reader cover every page once', today => {
  for (const reader of readers) {
    // A `pageCount` in the reader data wins over this callback: 'Wuthering Heights' keeps its 342
    // pages. The morning session depends on the real clock as well as on `today`, so it is absent
    // as long as the date is still in the future. The checks hold with and without it.
    for (const { title, sessions, isFinished, pageCount } of buildReadingHistory(reader, today, () => pages)) {
      const startPages = sessions.map(({ startPage }) => startPage)
      const endPages = sessions.map(({ endPage }) => endPage)
      const days = sessions.map(({ day }) => day)
      // Each session starts on the page where the one before it ended: end pages 20, 45 and 70
      // need start pages 0, 20 and 45. A reading without sessions fails here, because the expected
      // list still contains the 0. That happens when a track has more books than its reading days
      // can hold.
      expect(startPages, title).toEqual([0, ...endPages.slice(0, -1)])
      // Days are ISO strings, so sorting them as text puts them in chronological order. The set
      // drops repeats, which means that two sessions of one book on the same day fail as well as a
      // wrong order.
      expect(days, title).toEqual([...new Set(days)].sort())
      // Today sorts last only if no session is later. A session today is allowed, since the
      // morning session falls on it.
      expect([...days, today].sort().at(-1), title).toBe(today)
      // Works in both directions. 'Wuthering Heights' ends on page 177, or 186 with the morning
      // session, and neither is 342, so `isFinished` must be false. A finished book must end
      // exactly on its page count, here 240.
      expect(endPages.at(-1) === pageCount, title).toBe(isFinished)
    }
  }
})

import { expect, test } from 'vitest'
import { readers } from './readers'
import { buildReadingHistory } from './readingHistory'

const pages = 240

test.each(['2027-01-01', '2027-03-01', '2028-02-29'])('on %s everybody has read every book from front to back', today => {
  for (const reader of readers) {
    for (const { title, sittings, finished, pageCount } of buildReadingHistory(reader, today, () => pages)) {
      const read = sittings.map(({ startPage, endPage }) => [startPage, endPage])
      const days = sittings.map(({ day }) => day)
      expect(read.map(([start]) => start), title).toEqual([0, ...read.slice(0, -1).map(([, end]) => end)])
      expect(days, title).toEqual([...new Set(days)].sort())
      expect([...days, today].sort().at(-1), title).toBe(today)
      expect(sittings.at(-1)?.endPage === pageCount, title).toBe(finished)
    }
  }
})

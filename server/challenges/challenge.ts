import { sql } from 'drizzle-orm'
import type { BookBrief, Challenge, CountPart, Day, Id } from '@contract/records'
import type { Db } from '../db'
import { loadBookBriefs, perMonth } from '../figures'
import { bookForecast } from '../goals/plan'
import { requireFound } from '../http/errors'
import { booksAheadOfSchedule, loadChallengeProgress, summaryOf, type ChallengeProgress } from './progress'
import { storedChallenges, type StoredChallenge } from './storedChallenges'
import { titleLetter } from './titles'

export async function requireChallenge(db: Db, reader: Id, id: Id): Promise<StoredChallenge> {
  const [challenge] = await storedChallenges(db, reader, sql`challenges.id = ${id}`)
  return requireFound(challenge)
}

/** The whole challenge, as every call that reads or changes it answers. */
export async function buildChallenge(db: Db, reader: Id, id: Id, today: Day): Promise<Challenge> {
  const stored = await requireChallenge(db, reader, id)
  const standing = requireFound((await loadChallengeProgress(db, reader, [stored]))[0])
  const { books, places, filled } = standing
  const briefs = await loadBookBriefs(db, reader, books.map(book => book.id))
  const records = new Map(briefs.map(book => [book.userBookId, book]))
  const { skipArticles, template, custom, locale } = stored
  return {
    ...summaryOf(standing, today),
    config: { skipArticles, ...(template && { template }), ...(custom && { custom }) },
    count: stored.kind === 'count' ? await countPart(db, reader, standing, [...records.values()], today) : null,
    slots: places.map(({ key, auto, prompt, text }) => {
      const filling = filled.get(key)
      return {
        key,
        source: !filling ? '' : filling.byHand ? 'manual' : 'auto',
        book: filling ? records.get(filling.bookId) ?? null : null,
        auto,
        prompt,
        text,
      }
    }),
    books: books.flatMap(({ id, title, languages, color, isPrivate }) => {
      const book = records.get(id)
      const letter = titleLetter(title, { languages, skipArticles, locale })
      return book ? [{ book, letter, color, shareable: !isPrivate }] : []
    }),
  }
}

async function countPart(
  db: Db, reader: Id, standing: ChallengeProgress, records: BookBrief[], today: Day,
): Promise<CountPart> {
  const { challenge, books } = standing
  const ahead = booksAheadOfSchedule(standing, today)
  const onTrack = !!challenge.goal && ahead >= 0
  const forecast = await bookForecast(db, reader, challenge, today)
  return {
    target: challenge.goal,
    read: books.length,
    ahead,
    // Who keeps to the schedule gets there, even if the last weeks were slow.
    forecast: onTrack ? Math.max(challenge.goal ?? 0, forecast) : forecast,
    onTrack,
    perMonth: perMonth(books),
    latest: records.slice(0, 6),
  }
}

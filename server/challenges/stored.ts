import { sql, type SQL } from 'drizzle-orm'
import type { BingoTemplate, ChallengeKind, Locale, Season } from '@contract/keys'
import type { Day, Id, Instant } from '@contract/records'
import { seasonSpan } from '@contract/seasons'
import { rows, type Db } from '../db'
import { challengePicks, challenges, readerSettings, users, yearGoals } from '../db/schema'
import { duringYear } from '../figures'
import { joinedOn } from '../library/goals'
import { instant } from '../records/record'
import type { Period } from './books'

/** All that is kept of a challenge, with the reader's settings that it follows. */
export interface StoredChallenge {
  id: Id
  kind: ChallengeKind
  year: number
  template: BingoTemplate | null
  season: Season | null
  custom: string[] | null
  skipArticles: boolean
  isArchived: boolean
  createdAt: Instant
  /** Places filled by hand. */
  picks: Record<string, Id>
  /** The book goal of the challenge's year. */
  goal: number | null
  locale: Locale | null
  joinedOn: Day
}

/** A reader's challenges, newest first. */
export function storedChallenges(db: Db, reader: Id, condition: SQL = sql`true`): Promise<StoredChallenge[]> {
  return rows(db, sql`
    select ${challenges.id}, kind, ${challenges.year}, template, season, custom, skip_articles as "skipArticles",
      archived_at is not null as "isArchived", ${instant(challenges.createdAt)} as "createdAt",
      (select coalesce(json_object_agg(slot, user_book_id), '{}') from ${challengePicks}
        where ${challengePicks.challengeId} = ${challenges.id}) as picks,
      books_per_year as goal, locale, ${joinedOn} as "joinedOn"
    from ${challenges} join ${users} on ${users.id} = ${challenges.userId}
      join ${readerSettings} on ${readerSettings.userId} = ${challenges.userId}
      left join ${yearGoals} on ${yearGoals.userId} = ${challenges.userId} and ${yearGoals.year} = ${challenges.year}
    where ${challenges.userId} = ${reader} and ${condition}
    order by ${challenges.createdAt} desc, ${challenges.id}`)
}

/** The days whose books count: the year, or for a season card the season in which it was begun. */
export function periodOf({ template, season, year, createdAt }: StoredChallenge): Period {
  if (template !== 'season' || !season) return duringYear({}, year)
  const { start, end } = seasonSpan(season, season === 'winter' ? winterOf(createdAt) : year)
  return { from: start, to: end }
}

/** A winter card of January belongs to the winter that began the year before. */
function winterOf(createdAt: Instant): number {
  const year = Number(createdAt.slice(0, 4))
  return Number(createdAt.slice(5, 7)) > 6 ? year : year - 1
}

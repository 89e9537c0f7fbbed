import { sql, type SQL } from 'drizzle-orm'
import type { BingoTemplate, ChallengeKind, Locale, Season } from '@contract/keys'
import type { Day, Id, Instant } from '@contract/records'
import { seasonSpan } from '@contract/seasons'
import { localeOf } from '../account/locale'
import { rows, type Db } from '../db'
import { challenges } from '../db/schema'
import { limitToYear, signUpDay } from '../figures'
import { instant } from '../records/jsonObject'
import type { Period } from './boardBooks'

/** A challenge as it is stored, with the settings of its reader that affect it. */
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
  /** The books that the reader picked, by slot. Boards hide those that aren't finished in the period. */
  picks: Record<string, Id>
  /** The book goal of the challenge's year. */
  goal: number | null
  locale: Locale | null
  joinedOn: Day
}

/** A reader's challenges, newest first. */
export function loadStoredChallenges(db: Db, reader: Id, condition: SQL = sql`true`): Promise<StoredChallenge[]> {
  return rows(db, sql`
    select challenges.id, kind, challenges.year, template, season, custom, skip_articles as "skipArticles",
      archived_at is not null as "isArchived", ${instant(challenges.createdAt)} as "createdAt",
      (select coalesce(json_object_agg(slot, user_book_id), '{}')
        from challenge_picks where challenge_id = challenges.id) as picks,
      books_per_year as goal, ${localeOf(reader)} as locale, ${signUpDay} as "joinedOn"
    from challenges join users on users.id = challenges.user_id
      left join year_goals on year_goals.user_id = challenges.user_id and year_goals.year = challenges.year
    where challenges.user_id = ${reader} and ${condition}
    order by challenges.created_at desc, challenges.id`)
}

/** The period whose books count: the year, or for a season card the season in which it was started. */
export function periodOf({ template, season, year, createdAt }: StoredChallenge): Period {
  if (template !== 'season' || !season) return limitToYear({}, year)
  const { start, end } = seasonSpan(season, season === 'winter' ? winterYear(createdAt) : year)
  return { from: start, to: end }
}

/** The year in which a winter card's season began. For a card started in January, that is the year before. */
function winterYear(createdAt: Instant): number {
  const year = Number(createdAt.slice(0, 4))
  return Number(createdAt.slice(5, 7)) > 6 ? year : year - 1
}

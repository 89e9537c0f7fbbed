import { sql, type SQLWrapper } from 'drizzle-orm'
import type { Person } from '@contract/records'
import { users } from '../db/schema'
import { record } from './record'

export const avatarUrl = sql<string | null>`(
  select '/api/avatars/' || file from pictures where id = users.avatar_id)`

/** For a query that has `users`. */
export const personRecord = record<Person>({
  id: users.id,
  username: users.username,
  displayName: users.displayName,
  avatarUrl,
})

/** The person with an id that the query has elsewhere. */
export function personOf(id: SQLWrapper) {
  return sql<Person>`(select ${personRecord} from users where users.id = ${id})`
}

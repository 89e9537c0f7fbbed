import { sql, type SQLWrapper } from 'drizzle-orm'
import type { Person } from '@contract/records'
import { users } from '../db/schema'
import { jsonObject } from './jsonObject'

export const avatarUrl = sql<string | null>`(
  select '/api/avatars/' || file from pictures where id = users.avatar_id)`

/** The record of a person, for a query with `users`. */
export const personRecord = jsonObject<Person>({
  id: users.id,
  username: users.username,
  displayName: users.displayName,
  avatarUrl,
})

/** The record of a person as a subquery, for queries without `users`. */
export function personRecordById(id: SQLWrapper) {
  return sql<Person>`(select ${personRecord} from users where users.id = ${id})`
}

import { sql, type SQL } from 'drizzle-orm'
import type { Db } from './index'

/** JSON that the database has built. It is sent without being parsed. */
export class JsonText<T> {
  constructor(readonly text: string) {}

  parse(): T {
    return JSON.parse(this.text) as T
  }
}

/** Loads one record or null. The query selects a single column with JSON. */
export async function queryJson<T>(db: Db, query: SQL): Promise<JsonText<T> | null> {
  const { rows } = await db.execute<{ text: string | null }>(sql`select (${query})::text as text`)
  return rows[0]?.text ? new JsonText<T>(rows[0].text) : null
}

/** Loads a list of records. The query selects JSON in a column named `record`. */
export async function queryJsonList<T>(db: Db, query: SQL): Promise<JsonText<T[]>> {
  const { rows } = await db.execute<{ text: string }>(
    sql`select coalesce(json_agg(record), '[]')::text as text from (${query}) records`,
  )
  return new JsonText<T[]>(rows[0]?.text ?? '[]')
}

/** Passes a list as one array parameter, for `= any(...)`. */
export function sqlArray(values: readonly (string | number)[], type: 'uuid' | 'text' | 'int' | 'date'): SQL {
  return sql`${sql.param([...values])}::${sql.raw(type)}[]`
}

import { sql, type SQL } from 'drizzle-orm'
import type { Db } from './index'

/** An answer that the database has written: it goes out as it is, without being parsed. */
export class JsonText<T> {
  constructor(readonly text: string) {}

  /** For the few places that need a look inside. */
  parse(): T {
    return JSON.parse(this.text) as T
  }
}

/** The single record that a query selects, or null. The query selects one column with JSON in it. */
export async function queryJson<T>(db: Db, query: SQL): Promise<JsonText<T> | null> {
  const { rows } = await db.execute<{ text: string | null }>(sql`select (${query})::text as text`)
  return rows[0]?.text ? new JsonText<T>(rows[0].text) : null
}

/** All records that a query selects, in its order. The query names the column with the JSON `record`. */
export async function queryJsonList<T>(db: Db, query: SQL): Promise<JsonText<T[]>> {
  const { rows } = await db.execute<{ text: string }>(
    sql`select coalesce(json_agg(record), '[]')::text as text from (${query}) records`,
  )
  return new JsonText<T[]>(rows[0]?.text ?? '[]')
}

/** A list from outside as one parameter of an array type, for `= any(...)`. */
export function sqlArray(values: readonly (string | number)[], type: 'uuid' | 'text' | 'int' | 'date'): SQL {
  return sql`${sql.param([...values])}::${sql.raw(type)}[]`
}

import { sql, type SQL, type SQLWrapper } from 'drizzle-orm'

/**
 * A record of the contract, built by the database: one expression for each of its fields. Written this way it costs a
 * third of `json_build_object`, which looks up the type of every value in every row.
 */
export function jsonObject<T extends object>(fields: { [Field in keyof Required<T>]: SQLWrapper }): SQL<T> {
  const columns = Object.entries<SQLWrapper>(fields).map(([name, value]) => sql`${value} as ${sql.identifier(name)}`)
  return sql`(select row_to_json(fields) from (select ${sql.join(columns, sql`, `)}) fields)`
}

/** A moment in the one form that answers use. */
export function instant(moment: SQLWrapper): SQL<string> {
  return sql`instant(${moment})`
}

export const nullInt = sql`null::int`

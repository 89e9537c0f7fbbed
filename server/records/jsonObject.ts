import { sql, type SQL, type SQLWrapper } from 'drizzle-orm'

/**
 * Builds a record of the contract in the database, from one expression for each field. `row_to_json` takes a third of
 * the time of `json_build_object`, which looks up the type of every value in every row.
 */
export function jsonObject<T extends object>(fields: { [Field in keyof Required<T>]: SQLWrapper }): SQL<T> {
  const columns = Object.entries<SQLWrapper>(fields).map(([name, value]) => sql`${value} as ${sql.identifier(name)}`)
  return sql`(select row_to_json(fields) from (select ${sql.join(columns, sql`, `)}) fields)`
}

/** Formats a timestamp for responses. */
export function instant(moment: SQLWrapper): SQL<string> {
  return sql`instant(${moment})`
}

/** Rounds seconds to whole minutes. Dividing integers rounds down, so half a minute is added first. */
export function roundedMinutes(seconds: SQLWrapper): SQL<number> {
  return sql`(${seconds} + 30) / 60`
}

export const nullInt = sql`null::int`

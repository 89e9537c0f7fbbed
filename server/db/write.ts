import { eq, getTableColumns, is, SQL, sql } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import type { Id } from '@contract/records'
import { readerSettings } from './schema'
import type { Db } from './index'

type SettingsColumns = Partial<typeof readerSettings.$inferInsert>

/** Updates only the changed columns, so that simultaneous requests don't overwrite each other's changes. */
export async function writeSettings(db: Db, userId: Id, change: SettingsColumns) {
  if (!hasValues(change)) return
  await db.update(readerSettings).set(change).where(eq(readerSettings.userId, userId))
}

/** Whether a change sets any column. An update without columns would be invalid SQL. */
export function hasValues(change: object): boolean {
  return Object.values(change).some(value => value !== undefined)
}

/**
 * Inserts thousands of rows with one statement. The rows are sent as JSON, since the number of parameters is limited
 * and many parameters are slow.
 */
export async function insertMany<Table extends PgTable>(db: Db, table: Table, rows: Table['$inferInsert'][]) {
  if (!rows.length) return
  const valueOf = (row: Table['$inferInsert'], key: string): unknown => row[key as keyof typeof row]
  const isSetInAnyRow = (key: string) => rows.some(row => valueOf(row, key) !== undefined)
  const columns = Object.entries(getTableColumns(table))
    .filter(([key, column]) => column.defaultFn !== undefined || isSetInAnyRow(key))
  const toRecord = (row: Table['$inferInsert']) => Object.fromEntries(columns.map(([key, column]) => {
    const value = valueOf(row, key)
    return [column.name, value === undefined ? defaultOf(column) : value]
  }))
  const records = JSON.stringify(rows.map(toRecord))
  const names = sql.join(columns.map(([, column]) => sql.identifier(column.name)), sql`, `)
  await db.execute(sql`
    insert into ${table} (${names}) select ${names} from json_populate_recordset(null::${table}, ${records}::json)`)
}

function defaultOf(column: PgColumn): unknown {
  const isCalculatedByDatabase = is(column.default, SQL)
  return column.defaultFn?.() ?? (isCalculatedByDatabase ? null : column.default)
}

/** Updates thousands of rows with one statement, by their ids. All rows must have the same columns as the first. */
export async function updateMany<Table extends PgTable>(
  db: Db, table: Table, rows: (Partial<Table['$inferInsert']> & { id: Id })[],
) {
  const [first] = rows
  if (!first) return
  const columns = Object.entries(getTableColumns(table)).filter(([key]) => key in first)
  const records = rows.map(row =>
    Object.fromEntries(columns.map(([key, column]) => [column.name, row[key as keyof typeof row]])))
  const assignments = columns.map(([, column]) => sql.identifier(column.name)).map(name => sql`${name} = change.${name}`)
  await db.execute(sql`
    update ${table} set ${sql.join(assignments, sql`, `)}
    from json_populate_recordset(null::${table}, ${JSON.stringify(records)}::json) as change where ${table}.id = change.id`)
}

import { sql } from 'drizzle-orm'
import { firstRow, rows, type Db } from './index'

interface MaintenanceServices { db: Db, config: { databaseUrl?: string } }

/**
 * Clears away what changes have left behind, and counts anew what the planner goes by. A PostgreSQL server does that by
 * itself; the embedded one never would, and searches would slow down with every book. Table by table, since other
 * queries wait meanwhile.
 */
export async function vacuumTables({ db, config }: MaintenanceServices) {
  if (config.databaseUrl) return
  const tables = await rows<{ name: string }>(db, sql`
    select tablename as name from pg_tables where schemaname = current_schema() order by tablename`)
  for (const { name } of tables) await db.execute(sql`vacuum (analyze) ${sql.identifier(name)}`)
  // Once it takes a table for empty, the planner looks through all of it for each row of a first import.
  await db.execute(sql`
    select pg_clear_relation_stats(current_schema()::text, relname::text) from pg_class
    where relkind = 'r' and relnamespace = current_schema()::regnamespace and reltuples = 0`)
}

/** As a PostgreSQL server would have it by itself. */
const maxWalBytes = 64 * 1024 * 1024

/**
 * Every change stands in a log first, which the embedded database would keep for as long as it runs. Once the tables
 * are written it can go.
 */
export async function checkpointWal({ db, config }: MaintenanceServices) {
  if (config.databaseUrl) return
  const wal = await firstRow<{ length: number }>(db, sql`
    select pg_wal_lsn_diff(pg_current_wal_lsn(), redo_lsn)::float as length from pg_control_checkpoint()`)
  if (wal && wal.length > maxWalBytes) await db.execute(sql`checkpoint`)
}

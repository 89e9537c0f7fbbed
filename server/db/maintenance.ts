import { sql } from 'drizzle-orm'
import { firstRow, rows, type Db } from './index'

interface MaintenanceServices { db: Db, config: { databaseUrl?: string } }

/**
 * Removes dead rows and updates the statistics of the query planner. PostgreSQL servers do this automatically. The
 * embedded database doesn't, and searches would get slower over time. Each table has its own statement, since other
 * queries have to wait for it.
 */
export async function vacuumTables({ db, config }: MaintenanceServices) {
  if (config.databaseUrl) return
  const tables = await rows<{ name: string }>(db, sql`
    select tablename as name from pg_tables where schemaname = current_schema() order by tablename`)
  for (const { name } of tables) await db.execute(sql`vacuum (analyze) ${sql.identifier(name)}`)
  await clearStatisticsOfEmptyTables(db)
}

/** As long as the planner believes that a table is empty, it ignores its indexes, and the first import is very slow. */
async function clearStatisticsOfEmptyTables(db: Db) {
  await db.execute(sql`
    select pg_clear_relation_stats(current_schema()::text, relname::text) from pg_class
    where relkind = 'r' and relnamespace = current_schema()::regnamespace and reltuples = 0`)
}

/** The size of the write-ahead log after which the embedded database writes a checkpoint. */
const maxWalBytes = 64 * 1024 * 1024

/**
 * Writes a checkpoint, so that the write-ahead log can be deleted. The embedded database doesn't do this automatically
 * while it runs.
 */
export async function checkpointWal({ db, config }: MaintenanceServices) {
  if (config.databaseUrl) return
  const wal = await firstRow<{ length: number }>(db, sql`
    select pg_wal_lsn_diff(pg_current_wal_lsn(), redo_lsn)::float as length from pg_control_checkpoint()`)
  if (wal && wal.length > maxWalBytes) await db.execute(sql`checkpoint`)
}

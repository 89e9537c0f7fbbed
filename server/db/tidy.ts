import { sql } from 'drizzle-orm'
import { rows, type Db } from './index'

/**
 * Clears away what changes have left behind, and counts anew what the planner goes by. A PostgreSQL server does that by
 * itself; the embedded one never would, and searches would slow down with every book. Table by table, since other
 * queries wait meanwhile.
 */
export async function tidyTables({ db, config }: { db: Db, config: { databaseUrl?: string } }) {
  if (config.databaseUrl) return
  const tables = await rows<{ name: string }>(db, sql`
    select tablename as name from pg_tables where schemaname = current_schema() order by tablename`)
  for (const { name } of tables) await db.execute(sql`vacuum (analyze) ${sql.identifier(name)}`)
}

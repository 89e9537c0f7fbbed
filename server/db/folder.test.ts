/*
 * Runs the embedded database on real folders and checks what survives power cuts, missing or
 * damaged files, a full disk and an interrupted restore. An empty database is created once and
 * copied for each test, so tests can damage their folder freely. Some tests replace functions of
 * `node:fs`; `syncBuiltinESMExports` then passes the replacements on to modules that import these
 * functions by name, and has to run again after the mocks are restored.
 */
import { execFileSync } from 'node:child_process'
import fs, {
  cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync,
} from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { sql } from 'drizzle-orm'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { openEmbedded } from './embedded'
import { postgresVersion, restoredFolder, swapInRestoredFolder } from './folder'
import { checkpointWal, vacuumTables } from './maintenance'
import { firstRow, rows, type Db } from './index'

const parentFolder = mkdtempSync(join(tmpdir(), 'ruvo-folder-'))
const emptyDatabase = join(parentFolder, 'model')
const folder = join(parentFolder, 'db')

beforeAll(async () => {
  await (await openEmbedded({ folder: emptyDatabase })).close()
})
beforeEach(() => cpSync(emptyDatabase, folder, { recursive: true }))
afterEach(() => rmSync(folder, { recursive: true }))
afterAll(() => rmSync(parentFolder, { recursive: true }))

const count = async (db: Db) => (await firstRow<{ count: number }>(db, sql`select count(*)::int from kept`))?.count

test('keeps every completed write after a power cut', async () => {
  // Has to exist before the database opens its files, since it learns the path of a descriptor
  // from `openSync`.
  const disk = new Disk()
  const database = await openEmbedded({ folder })
  await database.db.execute(sql`create table kept (id serial, text text)`)
  for (let row = 1; row <= 3; row++) {
    await database.db.execute(sql`insert into kept (text) select repeat('x', 50) from generate_series(1, 100)`)
    // The first cut has to be recovered from the write-ahead log alone, the second from the
    // checkpoint, and the third from the checkpoint plus later log entries.
    if (row === 2) await database.db.execute(sql`checkpoint`)
    disk.cut(join(parentFolder, `cut${row}`))
  }
  await database.close()
  disk.stop()

  for (let row = 1; row <= 3; row++) {
    const after = await openEmbedded({ folder: join(parentFolder, `cut${row}`) })
    expect(await count(after.db)).toBe(100 * row)
    await after.close()
  }
})

test('uses the index of a table that was empty when it was vacuumed', async () => {
  const { db, close } = await openEmbedded({ folder })
  await db.execute(sql`create table kept (id int primary key)`)
  // Without a `databaseUrl`, the maintenance runs as for the embedded database.
  await vacuumTables({ db, config: {} })
  const plan = await rows(db, sql`explain select from kept where id = 1`)
  expect(JSON.stringify(plan)).toContain('Index')
  await close()
})

test('keeps the write-ahead log short with regular checkpoints', async () => {
  const { db, close } = await openEmbedded({ folder })
  await db.execute(sql`create table kept (id serial)`)
  const countLogFiles = async () => {
    // Each iteration starts a new file of 16 MB.
    for (let file = 0; file < 10; file++) {
      // `pg_switch_wal` does nothing if nothing was written since the last switch, so each
      // iteration needs a row.
      await db.execute(sql`insert into kept default values`)
      await db.execute(sql`select pg_switch_wal()`)
    }
    // Ten files of 16 MB make about 160 MB, well above the 64 MB from which `checkpointWal` acts.
    await checkpointWal({ db, config: {} })
    return readdirSync(join(folder, 'pg_wal')).length
  }
  const before = await countLogFiles()
  expect(await countLogFiles()).toBe(before)
  await close()
})

// Only root may give files to another user. The optional call covers Windows, which has no
// `getuid`.
test.runIf(process.getuid?.() === 0)('gives files that root creates to the owner of the folder', async () => {
  execFileSync('chown', ['-R', '1234:1234', folder])
  const { db, close } = await openEmbedded({ folder })
  await db.execute(sql`create table kept ()`)
  await close()
  expect(entries(folder).filter(path => statSync(path).uid !== 1234)).toEqual([])
})

test('ends the process if the disk is full', async () => {
  const { db } = await openEmbedded({ folder })
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  // Throwing stops the code after `process.exit`, as the real call would. Otherwise, the disk
  // error would be passed on to the database.
  const exit = vi.spyOn(process, 'exit').mockImplementation(() => { throw new Error('Nothing runs on') })
  vi.spyOn(fs, 'writeSync').mockImplementation(() => { throw Object.assign(new Error('No room'), { code: 'ENOSPC' }) })
  syncBuiltinESMExports()
  await db.execute(sql`create table kept ()`)
  expect(exit).toHaveBeenCalledWith(1)
  expect(logged).toHaveBeenCalledWith(expect.stringContaining(`${folder} is full`))
  vi.restoreAllMocks()
  syncBuiltinESMExports()
})

// A wrong or empty `PG_VERSION` is noticed before PostgreSQL starts. The empty `pg_control` is
// only noticed by PostgreSQL itself, whose message has to appear without its severity prefix.
test.each([
  ['PG_VERSION', '16\n', `one of PostgreSQL 16, and this Ruvo brings ${postgresVersion}`],
  ['PG_VERSION', '', 'is damaged (PG_VERSION is empty)'],
  ['global/pg_control', '', 'is damaged (could not read file "global/pg_control"'],
])('explains how to recover if %s contains %j', async (file, text, expectedMessage) => {
  writeFileSync(join(folder, file), text)
  // Both checks share one promise, so the folder is opened only once.
  const rejection = expect(openEmbedded({ folder })).rejects
  await rejection.toThrow(expectedMessage)
  await rejection.toThrow('npm run restore')
})

test('rejects a folder in which a table file is missing', async () => {
  const database = await openEmbedded({ folder })
  await database.db.execute(sql`create table kept (id serial)`)
  // The path is relative to the data folder. The table has no rows, so this also shows that a
  // missing file is told apart from an empty one.
  const table = await firstRow<{ file: string }>(database.db, sql`select pg_relation_filepath('kept') as file`)
  await database.close()
  rmSync(join(folder, table?.file ?? ''))
  await expect(openEmbedded({ folder })).rejects.toThrow(`is damaged (${table?.file} is missing)`)
})

test('replaces the database with a restored one, even after an interruption', async () => {
  cpSync(emptyDatabase, restoredFolder(folder), { recursive: true })
  writeFileSync(join(folder, 'earlier'), '')
  const replacedFolder = await swapInRestoredFolder(folder) ?? ''
  expect([existsSync(join(replacedFolder, 'earlier')), existsSync(join(folder, 'earlier'))]).toEqual([true, false])

  // Recreates the state between the two renames of a swap: the old database is already moved away,
  // and the restored one isn't in place yet. Opening has to finish the swap before it looks for an
  // empty folder, or it would create a new database.
  renameSync(folder, restoredFolder(folder))
  await (await openEmbedded({ folder })).close()
  expect(existsSync(restoredFolder(folder))).toBe(false)
})

/** Simulates a disk that loses all writes since the last sync of a file, but keeps new file names. */
class Disk {
  /**
   * Contents at the last sync, by inode number, so that they stay with a file when it is renamed.
   */
  private readonly synced = new Map<number, Buffer>()

  constructor() {
    const paths = new Map<number, string>()
    const { openSync } = fs
    vi.spyOn(fs, 'openSync').mockImplementation((path, ...how) => {
      const file = openSync(path, ...how)
      paths.set(file, String(path))
      return file
    })
    // A new file can get the inode number of a deleted one, but not its contents.
    const { writeFileSync: make } = fs
    vi.spyOn(fs, 'writeFileSync').mockImplementation((path, ...content) => {
      make(path, ...content)
      this.synced.delete(statSync(String(path)).ino)
    })
    vi.spyOn(fs, 'fsyncSync').mockImplementation(file => this.sync(paths.get(file) ?? ''))
    syncBuiltinESMExports()
    // The files present at the start count as synced, since the spies don't see syncs through
    // `node:fs/promises`.
    for (const path of entries(folder)) this.sync(path)
  }

  private sync(path: string) {
    const { ino } = statSync(path)
    if (statSync(path).isFile()) this.synced.set(ino, readFileSync(path))
  }

  /** Copies what a power cut at this moment would leave. */
  cut(copy: string) {
    mkdirSync(copy)
    for (const path of entries(folder)) {
      const copiedPath = path.replace(folder, copy)
      if (statSync(path).isDirectory()) mkdirSync(copiedPath)
      else writeFileSync(copiedPath, this.synced.get(statSync(path).ino) ?? '')
    }
  }

  stop() {
    vi.restoreAllMocks()
    syncBuiltinESMExports()
  }
}

/**
 * Sorting puts a folder before its contents, so `cut` can create it first.
 */
const entries = (folder: string) =>
  readdirSync(folder, { recursive: true }).map(name => join(folder, String(name))).sort()

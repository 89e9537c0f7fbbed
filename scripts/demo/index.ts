/*
 * Fills the demo database in one transaction, so a failure leaves none of the demo readers behind.
 * Accounts come first because the later steps need their ids, then what readers share, then each
 * library in turn. The steps get the same `today`, so a run that passes midnight still counts from
 * one day.
 */
import { pad } from '@contract/days'
import type { Day } from '@contract/records'
import type { Db } from '../../server/db'
import { addImportedCollection } from './collection'
import { createDatabase } from './database'
import { setGoals, startChallenges } from './goals'
import { fillLibrary, markOldBadgesSeen } from './library'
import { addPerson, markEmailsSent } from './people'
import { readers } from './readers'
import { augusta } from './readers/collector'
import { mara } from './readers/mara'
import { arrangeBooks } from './shelves'
import { addFriends, addRecommendations, addSharedReads } from './society'
import { addInventedBooks, describeBooks, readCatalogue } from './works'

/**
 * Uses the local calendar day, because `toISOString` would give the UTC day, which can be
 * yesterday or tomorrow.
 */
export function localToday(now = new Date()): Day {
  return `${now.getFullYear()}-${pad(now.getMonth() + 1)}-${pad(now.getDate())}`
}

/** Creates a database with readers who have several years of reading, up to this morning. */
export async function makeDemo(folder: string) {
  await createDatabase(folder, db => db.transaction(tx => addDemoData(tx, localToday())))
}

async function addDemoData(tx: Db, today: Day) {
  await addInventedBooks(tx)
  await describeBooks(tx)
  const catalogue = await readCatalogue(tx)
  const userIds = new Map<string, string>()
  for (const reader of readers) userIds.set(reader.username, await addPerson(tx, reader, today))
  const society = { tx, today, catalogue, userIds }
  // Some badges depend on shared reads, so add these before the libraries.
  await addSharedReads(society)
  await addFriends(society)
  await addRecommendations(society)

  for (const reader of readers) {
    // The fallback only satisfies the type: the loop above has stored an id for each of these
    // readers.
    const userId = userIds.get(reader.username) ?? ''
    await setGoals(tx, userId, reader, today)
    if (reader === mara) await startChallenges(tx, userId, today)
    await fillLibrary(tx, userId, reader, today, catalogue)
    if (reader === mara) await arrangeBooks(tx, userId, reader, today)
    if (reader === augusta) await addImportedCollection(tx, userId, today)
  }
  // This updates the badges of all readers at once, so it waits until the last library is filled.
  await markOldBadgesSeen(tx, today)
  await markEmailsSent(tx, userIds.values(), today)
}

/*
 * Reads and changes a reader's own account: profile, settings and username. The two record
 * definitions shape the JSON that the database returns, with the settings nested in the account
 * record. Each change writes first and then loads the record again, so callers receive what is
 * stored rather than what they sent. Name conflicts are left to the database's unique constraints
 * and turned into API errors.
 */
import { eq, sql } from 'drizzle-orm'
import type { CurrentUser, Id, UsernameAvailability, UserSettings } from '@contract/records'
import { usernameForm, type ProfileChange, type SettingsChange } from '@contract/requests/account'
import { awardBadges } from '../badges/award'
import { todayIn } from '../clock'
import { queryJson, isUniqueViolation, type Db, type JsonText } from '../db'
import { readerSettings, users } from '../db/schema'
import { hasValues, writeSettings } from '../db/write'
import type { Reader } from '../http/access'
import { ApiError, requireFound } from '../http/errors'
import { instant, jsonObject } from '../records/jsonObject'
import { avatarUrl } from '../records/personRecord'
import { notifyConnectedReaders } from '../social/updates'
import { changeDayRules } from '../streak'

const settingsRecord = jsonObject<UserSettings>({
  locale: readerSettings.locale,
  appearance: readerSettings.appearance,
  theme: readerSettings.theme,
  pageTurn: readerSettings.pageTurn,
  motion: readerSettings.motion,
  favouriteGenres: readerSettings.favouriteGenres,
  onboarded: readerSettings.onboarded,
  reminderEnabled: readerSettings.reminderEnabled,
  reminderTime: readerSettings.reminderTime,
  dailyGoalMinutes: readerSettings.dailyGoalMinutes,
  homeBlocks: readerSettings.homeBlocks,
  stampStyle: readerSettings.stampStyle,
})

const currentUserRecord = jsonObject<CurrentUser>({
  id: users.id,
  email: users.email,
  username: users.username,
  displayName: users.displayName,
  bio: users.bio,
  instagram: users.instagram,
  goodreads: users.goodreads,
  avatarUrl,
  createdAt: instant(users.createdAt),
  settings: settingsRecord,
})

export async function loadCurrentUser(db: Db, userId: Id): Promise<JsonText<CurrentUser>> {
  // The inner join means that an account without a settings row yields no record, so both rows
  // must exist.
  return requireFound(await queryJson<CurrentUser>(db, sql`
    select ${currentUserRecord} from users join reader_settings on user_id = users.id where users.id = ${userId}`))
}

async function loadSettings(db: Db, userId: Id): Promise<JsonText<UserSettings>> {
  return requireFound(await queryJson<UserSettings>(db, sql`
    select ${settingsRecord} from reader_settings where user_id = ${userId}`))
}

/**
 * Keeps undefined as it is, because Drizzle leaves undefined columns out of an update. A change of
 * { bio: '' } therefore clears the bio to null and leaves instagram and goodreads alone.
 */
const emptyToNull = (text: string | undefined) => text === '' ? null : text

export async function changeProfile(db: Db, { id }: Reader, change: ProfileChange): Promise<JsonText<CurrentUser>> {
  const { bio, instagram, goodreads, ...names } = change
  const columns = {
    ...names, bio: emptyToNull(bio), instagram: emptyToNull(instagram), goodreads: emptyToNull(goodreads),
  }
  if (hasValues(columns)) {
    // The wrapper goes around the whole transaction, so the update has been rolled back by the
    // time the translated error reaches the caller.
    await translateNameConflicts(() => db.transaction(async tx => {
      await tx.update(users).set(columns).where(eq(users.id, id))
      await notifyConnectedReaders(tx, id)
    }))
  }
  return loadCurrentUser(db, id)
}

/** Throws an error of its own for a taken email address or username, instead of that of the database. */
export async function translateNameConflicts<T>(save: () => Promise<T>): Promise<T> {
  try {
    // The await is needed: returning the bare promise would let a rejection bypass the catch
    // block.
    return await save()
  } catch (error) {
    if (isUniqueViolation(error, 'users_email')) throw new ApiError('email_taken', 'email')
    if (isUniqueViolation(error, 'users_username')) throw new ApiError('username_taken', 'username')
    throw error
  }
}

export async function changeSettings(db: Db, reader: Reader, change: SettingsChange): Promise<JsonText<UserSettings>> {
  const { dailyGoalMinutes, ...otherSettings } = change
  return db.transaction(async tx => {
    await writeSettings(tx, reader.id, otherSettings)
    // Compares with undefined rather than testing for truthiness, so a goal of 0 would still count
    // as a change.
    if (dailyGoalMinutes !== undefined) {
      const today = todayIn(reader.timeZone)
      await changeDayRules(tx, reader.id, today, { dailyGoalMinutes })
      // Runs after the rule change and in the same transaction, so badges are judged with the new
      // goal in place, and a failure undoes both.
      await awardBadges(tx, reader.id, { today })
    }
    // Reads through the transaction, since another connection would not see the uncommitted
    // changes yet.
    return loadSettings(tx, reader.id)
  })
}

export async function checkUsername(db: Db, reader: Reader | null, input: string): Promise<UsernameAvailability> {
  const username = input.trim().replace(/^@/, '').toLowerCase()
  if (!usernameForm.test(username)) return { valid: false, available: false }
  const [owner] = await db.select({ id: users.id }).from(users).where(eq(users.username, username))
  // A reader's own username counts as available. Without a reader, the comparison is with
  // undefined, so any owner makes the name unavailable. The answer reserves nothing; a name taken
  // in the meantime still fails when it is saved.
  return { valid: true, available: !owner || owner.id === reader?.id }
}

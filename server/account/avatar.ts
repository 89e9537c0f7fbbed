/*
 * Replaces or removes a reader's avatar, keeping the user row and the stored picture in step. One
 * transaction drops the old picture, links any new one and notifies connected readers; the
 * returned record is loaded after the commit.
 */
import { eq } from 'drizzle-orm'
import type { CurrentUser, Id } from '@contract/records'
import type { Db, JsonText } from '../db'
import { pictures, users } from '../db/schema'
import { decodeJpeg } from '../pictures/decode'
import { preparePicture, storePicture } from '../pictures/store'
import { notifyConnectedReaders } from '../social/updates'
import { loadCurrentUser } from './currentUser'

export async function setAvatar(db: Db, userId: Id, image: string): Promise<JsonText<CurrentUser>> {
  // Decoding and preparing come before the transaction, so an image that fails here leaves the old
  // avatar in place, and no row stays locked meanwhile.
  const picture = await preparePicture(await decodeJpeg(image), 'avatar')
  await db.transaction(async tx => {
    await deleteAvatar(tx, userId)
    await tx.update(users).set({ avatarId: await storePicture(tx, picture, userId) }).where(eq(users.id, userId))
    await notifyConnectedReaders(tx, userId)
  })
  return loadCurrentUser(db, userId)
}

export async function removeAvatar(db: Db, userId: Id): Promise<JsonText<CurrentUser>> {
  await db.transaction(async tx => {
    await deleteAvatar(tx, userId)
    await notifyConnectedReaders(tx, userId)
  })
  return loadCurrentUser(db, userId)
}

async function deleteAvatar(tx: Db, userId: Id) {
  // The lock makes concurrent avatar changes of one account take turns, so the later one finds and
  // deletes the picture that the earlier one stored.
  const [user] = await tx.select({ avatarId: users.avatarId }).from(users).where(eq(users.id, userId)).for('update')
  if (!user?.avatarId) return
  await tx.update(users).set({ avatarId: null }).where(eq(users.id, userId))
  await tx.delete(pictures).where(eq(pictures.id, user.avatarId))
}

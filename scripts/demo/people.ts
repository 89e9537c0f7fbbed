import { readFile } from 'node:fs/promises'
import { eq } from 'drizzle-orm'
import sharp from 'sharp'
import { addDays } from '@contract/days'
import { notificationSwitches } from '@contract/keys'
import type { Day } from '@contract/records'
import { hashPassword } from '../../server/account/passwords'
import { addAccount } from '../../server/account/signIn'
import type { Db } from '../../server/db'
import { notices, readerSettings, users } from '../../server/db/schema'
import { decodePicture } from '../../server/pictures/decode'
import { preparePicture, storePicture } from '../../server/pictures/store'
import { noonOf } from './library'
import type { DemoReader } from './reader'

/** Password of all demo readers. They exist only in the database of the demo. */
export const demoPassword = 'demo-reading'

const passwordHash = hashPassword(demoPassword)

export async function addPerson(tx: Db, reader: DemoReader, today: Day): Promise<string> {
  const { username, name, bio, instagram, joinedDaysAgo, settings, portrait } = reader
  const id = await addAccount(tx, {
    username, email: `${username}@example.org`, displayName: name, passwordHash: await passwordHash,
    createdAt: noonOf(addDays(today, -joinedDaysAgo)),
  })
  const avatarId = portrait ? await storePortrait(tx, username, id) : undefined
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  await tx.update(users).set({ bio, instagram, timeZone, avatarId }).where(eq(users.id, id))
  await tx.update(readerSettings).set({ onboarded: true, ...settings }).where(eq(readerSettings.userId, id))
  return id
}

// The server blocks SVG pictures, but the portraits of the demo readers are our own.
sharp.unblock({ operation: ['VipsForeignLoadSvgBuffer'] })

async function storePortrait(tx: Db, username: string, userId: string): Promise<string> {
  const drawing = await readFile(new URL(`portraits/${username}.svg`, import.meta.url))
  const photo = await decodePicture(await sharp(drawing).resize(512).flatten({ background: '#fff' }).jpeg().toBuffer())
  if (!photo) throw new Error(`The portrait of ${username} isn't a picture.`)
  return storePicture(tx, await preparePicture(photo, 'avatar'), userId)
}

/** Marks today's emails as sent. Otherwise, the demo would print a line about each of them when it starts. */
export async function markEmailsSent(tx: Db, userIds: Iterable<string>, today: Day) {
  const sentAt = new Date()
  await tx.insert(notices).values([...userIds].flatMap(userId =>
    notificationSwitches.map(kind => ({ userId, kind, key: today, sentAt }))))
}

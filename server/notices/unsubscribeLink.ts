import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { eq } from 'drizzle-orm'
import { notificationSwitches, type Locale, type NotificationSwitch } from '@contract/keys'
import type { Id } from '@contract/records'
import { localeOf } from '../account/locale'
import type { Config } from '../config'
import type { Db } from '../db'
import { secrets } from '../db/schema'
import { writeSettings } from '../db/write'
import { ApiError } from '../http/errors'

const offPath = '/notifications/off'

/** Made at the first use and kept, so that a link in an old mail goes on working. */
async function secret(db: Db): Promise<string> {
  const name = 'notices'
  const stored = () => db.select({ value: secrets.value }).from(secrets).where(eq(secrets.name, name))
  const [known] = await stored()
  if (known) return known.value
  await db.insert(secrets).values({ name, value: randomBytes(32).toString('base64url') }).onConflictDoNothing()
  return (await stored())[0]?.value ?? ''
}

const sign = async (db: Db, text: string) => createHmac('sha256', await secret(db)).update(text).digest('base64url')

/** A link that switches one kind of mail off for one reader, without signing in. */
export async function unsubscribeLink(
  db: Db, { webOrigin }: Config, reader: Id, kind: NotificationSwitch,
): Promise<string> {
  const text = `${reader}.${kind}`
  return `${webOrigin}/api${offPath}?token=${text}.${await sign(db, text)}`
}

async function readToken(db: Db, token: string): Promise<{ reader: Id, kind: NotificationSwitch }> {
  const [reader = '', name = '', signature = ''] = token.split('.')
  const [given, right] = [signature, await sign(db, `${reader}.${name}`)].map(text => Buffer.from(text))
  const kind = notificationSwitches.find(known => known === name)
  if (!kind || !given || !right || given.length !== right.length || !timingSafeEqual(given, right)) {
    throw new ApiError('invalid_token', 'token')
  }
  return { reader, kind }
}

export async function unsubscribe(db: Db, token: string) {
  const { reader, kind } = await readToken(db, token)
  await writeSettings(db, reader, { [kind]: false })
}

/** The language for the page behind the link. */
export async function localeOfToken(db: Db, token: string): Promise<Locale | null> {
  const { reader } = await readToken(db, token)
  return localeOf(db, reader)
}

/*
 * Makes and checks the signed tokens that let a link in a mail switch off one kind of notice
 * without a session. A token is the reader's id, the kind and an HMAC over both, joined by dots.
 * Building and verifying share `sign`, so a link works as long as the stored secret stays the
 * same; the links themselves are not stored.
 */
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { eq } from 'drizzle-orm'
import { notificationSwitches, type Locale, type NotificationSwitch } from '@contract/keys'
import type { Id } from '@contract/records'
import { loadLocale } from '../account/locale'
import type { Config } from '../config'
import type { Db } from '../db'
import { secrets } from '../db/schema'
import { writeSettings } from '../db/write'
import { ApiError } from '../http/errors'

const unsubscribePath = '/notifications/off'

/** The secret is created at the first use and stored, so that links in old mails keep working. */
async function loadSecret(db: Db): Promise<string> {
  const name = 'notices'
  const selectSecret = () => db.select({ value: secrets.value }).from(secrets).where(eq(secrets.name, name))
  const [existing] = await selectSecret()
  if (existing) return existing.value
  // Two servers may get here at the same time. The second insert then does nothing, so the secret
  // is read again instead of using the value just generated; otherwise one server would sign links
  // that the other rejects.
  await db.insert(secrets).values({ name, value: randomBytes(32).toString('base64url') }).onConflictDoNothing()
  return (await selectSecret())[0]?.value ?? ''
}

const sign = async (db: Db, text: string) => createHmac('sha256', await loadSecret(db)).update(text).digest('base64url')

/** Builds a link that switches off one kind of mail without signing in. */
export async function buildUnsubscribeLink(
  db: Db, { webOrigin }: Config, reader: Id, kind: NotificationSwitch,
): Promise<string> {
  const payload = `${reader}.${kind}`
  return `${webOrigin}/api${unsubscribePath}?token=${payload}.${await sign(db, payload)}`
}

async function verifyToken(db: Db, token: string): Promise<{ reader: Id, kind: NotificationSwitch }> {
  const [reader = '', kindName = '', signature = ''] = token.split('.')
  const receivedSignature = Buffer.from(signature)
  const validSignature = Buffer.from(await sign(db, `${reader}.${kindName}`))
  // `timingSafeEqual` throws if the lengths differ, so they are compared first. A token without a
  // signature thus ends as `invalid_token`, not as an unexpected error.
  const isAuthentic = receivedSignature.length === validSignature.length
    && timingSafeEqual(receivedSignature, validSignature)
  // Finding the name in the list turns an arbitrary string into a known switch, which
  // `unsubscribe` then uses as the key of a setting.
  const kind = notificationSwitches.find(name => name === kindName)
  if (!kind || !isAuthentic) throw new ApiError('invalid_token', 'token')
  return { reader, kind }
}

export async function unsubscribe(db: Db, token: string) {
  const { reader, kind } = await verifyToken(db, token)
  await writeSettings(db, reader, { [kind]: false })
}

/** The language for the page that the link opens. */
export async function loadTokenLocale(db: Db, token: string): Promise<Locale | null> {
  const { reader } = await verifyToken(db, token)
  return loadLocale(db, reader)
}

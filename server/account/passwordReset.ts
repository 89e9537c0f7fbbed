/*
 * Lets a reader who forgot the password choose a new one through a mailed link. Requesting a link
 * stores a hash of a random token and mails the token itself; confirming hashes the submitted
 * token, finds the matching row and deletes it in the transaction that sets the password. A link
 * thus works once, and only while it is unexpired.
 */
import { and, eq, gt, isNull, lt } from 'drizzle-orm'
import { ago, hourMs } from '../clock'
import { passwordResets, users } from '../db/schema'
import { hashToken, newToken, type Reader } from '../http/access'
import { ApiError } from '../http/errors'
import { consumeRateLimit } from '../http/limits'
import { sendWithRetries } from '../mail'
import { interpolate, textsIn } from '../mail/texts'
import type { Services } from '../services'
import { loadLocale } from './locale'
import { resetWrongPasswordCounts, hashPassword } from './passwords'
import { setPassword } from './security'

/**
 * Governs both acceptance and cleanup. A link created at 10:00 works until just before 11:00.
 */
const linkLifetimeMs = hourMs

/** Mails a link if the address has an account. Don't await this, or the response time reveals whether it does. */
export async function sendPasswordReset(services: Services, email: string) {
  const { db, config, mail } = services
  // Counted before the lookup, so addresses without an account use up their limit too.
  if (!await consumeRateLimit(services, 'resetByEmail', email)) return
  const [user] = await db.select({ id: users.id, name: users.displayName }).from(users)
    .where(and(eq(users.email, email), isNull(users.blockedAt)))
  if (!user) return

  const token = newToken()
  await db.insert(passwordResets).values({ userId: user.id, tokenHash: hashToken(token) })
  const { greeting, passwordReset: { subject, text, unasked } } = textsIn(await loadLocale(db, user.id))
  const link = `${config.webOrigin}/reset-password?token=${token}`
  const paragraphs = [interpolate(greeting, { name: user.name }), text, link, unasked]
  await sendWithRetries(linkLifetimeMs, mail, { to: email, subject, text: paragraphs.join('\n\n') })
}

interface Requester { reader: Reader | null, address: string }

export async function confirmPasswordReset(
  services: Services, { reader, address }: Requester, token: string, password: string,
) {
  const { db } = services
  const isUnexpired = gt(passwordResets.createdAt, ago(linkLifetimeMs))
  const isThisReset = and(eq(passwordResets.tokenHash, hashToken(token)), isUnexpired)
  const { userId } = requireReset(await db.select().from(passwordResets).where(isThisReset))
  // Hashing is deliberately slow, so it happens after the first token check, which spares it for
  // invalid links, and before the transaction, which stays short.
  const hash = await hashPassword(password)
  await db.transaction(async tx => {
    // If two requests use the same link at once, the second one fails here.
    const deletedResets = await tx.delete(passwordResets).where(isThisReset).returning()
    requireReset(deletedResets)
    // If this throws, the deletion above is rolled back as well and the link remains usable.
    await setPassword(tx, userId, hash, reader?.sessionId)
  })
  await resetWrongPasswordCounts(services, userId, address)
}

/**
 * An empty result destructures to undefined, so unknown, expired and already used tokens all give
 * the same error.
 */
function requireReset([reset]: (typeof passwordResets.$inferSelect)[]) {
  if (!reset) throw new ApiError('invalid_token', 'token')
  return reset
}

export async function deleteExpiredResets({ db }: Services) {
  await db.delete(passwordResets).where(lt(passwordResets.createdAt, ago(linkLifetimeMs)))
}

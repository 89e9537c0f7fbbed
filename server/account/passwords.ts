import { randomBytes, scrypt, timingSafeEqual, type ScryptOptions } from 'node:crypto'
import { eq } from 'drizzle-orm'
import type { ErrorCode } from '@contract/errors'
import type { Id } from '@contract/records'
import type { Db } from '../db'
import { users } from '../db/schema'
import { ApiError, requireFound } from '../http/errors'
import { customerNetwork } from '../http/guards'
import { resetRateLimit, refundCalls, consumeRateLimit } from '../http/limits'
import { limitConcurrency } from '../limitConcurrency'
import type { Services } from '../services'

// Each hash includes its cost, so that old hashes stay valid if the cost is raised.
const scryptCost = { N: 2 ** 15, r: 8, p: 3 }
const keyLength = 32

/** Node.js has four worker threads. Two are left free to compress responses and read files. */
const limitHashing = limitConcurrency(2)

/** Computes a key in a worker thread, so that other requests don't have to wait. */
function deriveKey(password: string, salt: Buffer, { N, r, p }: Required<Pick<ScryptOptions, 'N' | 'r' | 'p'>>) {
  const memoryLimit = 256 * (N + p) * r + 4096
  return limitHashing(() => new Promise<Buffer>((resolve, reject) => {
    scrypt(password, salt, keyLength, { N, r, p, maxmem: memoryLimit }, (error, key) => {
      if (error) reject(error)
      else resolve(key)
    })
  }))
}

export async function hashPassword(password: string): Promise<string> {
  const { N, r, p } = scryptCost
  const salt = randomBytes(16)
  const key = await deriveKey(password, salt, scryptCost)
  return ['scrypt', N, r, p, salt.toString('base64'), key.toString('base64')].join('$')
}

const dummyHash = await hashPassword(randomBytes(16).toString('hex'))

/** Takes the same time without a hash, so that the response time doesn't reveal whether an account exists. */
async function matchesHash(password: string, hash: string | undefined): Promise<boolean> {
  const [, N, r, p, salt = '', key = ''] = (hash ?? dummyHash).split('$')
  const derived = await deriveKey(password, Buffer.from(salt, 'base64'), { N: Number(N), r: Number(r), p: Number(p) })
  return timingSafeEqual(derived, Buffer.from(key, 'base64')) && hash !== undefined
}

interface Attempt {
  password: string
  hash: string | undefined
  /** The id of the account, or the login that was tried if there is no such account. */
  account: string
  address: string
  errorCode: ErrorCode
}

const wrongPasswordCounters = (account: string, address: string) => [
  ['wrongPassword', address],
  ['wrongPasswordNearby', `${account} ${customerNetwork(address)}`],
  ['wrongPasswordAnywhere', account],
] as const

/** Checks a password. Attempts are counted before the check, so that many at once can't exceed the limit. */
export async function requireCorrectPassword(services: Services, attempt: Attempt) {
  const { password, hash, account, address, errorCode } = attempt
  const counters = wrongPasswordCounters(account, address)
  // Stop at the first exceeded limit, so that a blocked address doesn't use up the limit of the account.
  for (const [limit, caller] of counters) {
    const isAllowed = await consumeRateLimit(services, limit, caller)
    if (!isAllowed) throw new ApiError('too_many_attempts')
  }
  if (!await matchesHash(password, hash)) throw new ApiError(errorCode)
  for (const [limit, caller] of counters) await refundCalls(services, limit, caller)
}

/** Forgets wrong passwords for an account after a reset. Those from this address for other accounts still count. */
export async function resetWrongPasswordCounts(services: Services, account: Id, address: string) {
  const [addressCounter, accountAndNetworkCounter, accountCounter] = wrongPasswordCounters(account, address)
  const wrongPasswords = await resetRateLimit(services, ...accountAndNetworkCounter)
  await refundCalls(services, ...addressCounter, wrongPasswords)
  await resetRateLimit(services, ...accountCounter)
}

/** Checks the password that a signed-in reader has to repeat before a sensitive change. */
export async function confirmPassword(services: Services, userId: Id, address: string, password: string) {
  const hash = await loadPasswordHash(services.db, userId)
  await requireCorrectPassword(services, { password, hash, account: userId, address, errorCode: 'wrong_password' })
}

async function loadPasswordHash(db: Db, userId: Id): Promise<string> {
  const [user] = await db.select({ hash: users.passwordHash }).from(users).where(eq(users.id, userId))
  return requireFound(user).hash
}

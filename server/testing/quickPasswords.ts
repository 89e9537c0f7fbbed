import type * as Crypto from 'node:crypto'
import { vi } from 'vitest'

// Hashing a password takes a quarter of a second on purpose. This makes it fast, since tests do it hundreds of times.

vi.mock('node:crypto', async importOriginal => {
  const crypto = await importOriginal<typeof Crypto>()
  const scrypt = (...[password, salt, length, options, done]: Parameters<typeof crypto.scrypt>) =>
    crypto.scrypt(password, salt, length, { ...options, N: 2 }, done)
  return { ...crypto, scrypt }
})

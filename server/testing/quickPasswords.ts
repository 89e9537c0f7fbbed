import type { ScryptOptions } from 'node:crypto'
import { vi } from 'vitest'

// Hashing a password takes a quarter of a second on purpose, which the tests would wait for hundreds of times.

vi.mock('node:crypto', async importOriginal => {
  const crypto = await importOriginal<typeof import('node:crypto')>()
  const scrypt = (
    password: string, salt: Buffer, length: number, options: ScryptOptions, done: (error: Error | null, key: Buffer) => void,
  ) => crypto.scrypt(password, salt, length, { ...options, N: 2 }, done)
  return { ...crypto, scrypt }
})

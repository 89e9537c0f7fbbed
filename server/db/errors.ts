interface DatabaseError { code: string, constraint?: string }

function findDatabaseError(error: unknown): DatabaseError | null {
  // The query builder wraps the database's error.
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    if ('code' in cause && typeof cause.code === 'string' && /^[0-9A-Z]{5}$/.test(cause.code)) return cause as never
  }
  return null
}

/** Whether a write failed because the value already exists in the named unique index. */
export function isUniqueViolation(error: unknown, constraint: string): boolean {
  const databaseError = findDatabaseError(error)
  return databaseError?.code === '23505' && databaseError.constraint === constraint
}

/** Whether PostgreSQL has aborted this transaction because it and another one waited for each other. */
export const isDeadlock = (error: unknown) => findDatabaseError(error)?.code === '40P01'

// Texts with a zero byte or in the wrong format, numbers and dates out of range, and unknown time zones.
const dataExceptionCodes = new Set(['22021', '22P05', '22P02', '22003', '22007', '22008', '22009', '22023'])

/** The PostgreSQL error code if a value was invalid, which usually means that the request was. */
export function dataExceptionCode(error: unknown): string | undefined {
  const code = findDatabaseError(error)?.code
  return code && dataExceptionCodes.has(code) ? code : undefined
}

interface DatabaseError { code: string, constraint?: string }

function findDatabaseError(error: unknown): DatabaseError | null {
  // The query builder wraps what the database said.
  for (let cause = error; cause instanceof Error; cause = cause.cause) {
    if ('code' in cause && typeof cause.code === 'string' && /^[0-9A-Z]{5}$/.test(cause.code)) return cause as never
  }
  return null
}

/** Whether a write failed because a unique index, named by its name, already holds the value. */
export function isUniqueViolation(error: unknown, constraint: string): boolean {
  const databaseError = findDatabaseError(error)
  return databaseError?.code === '23505' && databaseError.constraint === constraint
}

/** Whether two transactions waited for each other, and this one had to give way. */
export const isDeadlock = (error: unknown) => findDatabaseError(error)?.code === '40P01'

// A text with a zero byte or in another form than its column, a number or moment out of range, a strange time zone.
const dataExceptionCodes = new Set(['22021', '22P05', '22P02', '22003', '22007', '22008', '22009', '22023'])

/** The error code if the database refused a value, which usually comes from the request. */
export function dataExceptionCode(error: unknown): string | undefined {
  const code = findDatabaseError(error)?.code
  return code && dataExceptionCodes.has(code) ? code : undefined
}

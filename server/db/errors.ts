interface DatabaseFault { code: string, constraint?: string }

function databaseFault(error: unknown): DatabaseFault | null {
  // The query builder wraps what the database said.
  for (let fault = error; fault instanceof Error; fault = fault.cause) {
    if ('code' in fault && typeof fault.code === 'string' && /^[0-9A-Z]{5}$/.test(fault.code)) return fault as never
  }
  return null
}

/** Whether a write failed because a unique index, named by its name, already holds the value. */
export function isUniqueViolation(error: unknown, constraint: string): boolean {
  const fault = databaseFault(error)
  return fault?.code === '23505' && fault.constraint === constraint
}

/** Whether two transactions waited for each other, and this one had to give way. */
export const isDeadlock = (error: unknown) => databaseFault(error)?.code === '40P01'

// A text with a zero byte or in another form than its column, a number or moment out of range, a strange time zone.
const dataFaults = new Set(['22021', '22P05', '22P02', '22003', '22007', '22008', '22009', '22023'])

/** The error code if the database refused a value, which usually comes from the request. */
export function dataExceptionCode(error: unknown): string | undefined {
  const code = databaseFault(error)?.code
  return code && dataFaults.has(code) ? code : undefined
}

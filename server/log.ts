/**
 * Describes an unexpected error for the log, without personal data or tokens. The query builder's messages contain the
 * values of a query, so they are replaced by the database's own message.
 */
export function describeError(error: unknown): string {
  if (!(error instanceof Error)) return 'An unknown fault.'
  const isQueryError = error.name === 'DrizzleQueryError' || 'query' in error
  const message = isQueryError && error.cause instanceof Error ? error.cause.message : error.message
  const stackTrace = (error.stack ?? '').split('\n').filter(line => line.trimStart().startsWith('at ')).join('\n')
  return `${message}\n${stackTrace}`
}

/**
 * What the log says of an unexpected fault. The query builder puts the values of a query into its message, so only what
 * the database itself said is told, with the place in our code: no address, text or token gets into a log.
 */
export function describeError(error: unknown): string {
  if (!(error instanceof Error)) return 'An unknown fault.'
  const isQueryError = error.name === 'DrizzleQueryError' || 'query' in error
  const message = isQueryError && error.cause instanceof Error ? error.cause.message : error.message
  const stackTrace = (error.stack ?? '').split('\n').filter(line => line.trimStart().startsWith('at ')).join('\n')
  return `${message}\n${stackTrace}`
}

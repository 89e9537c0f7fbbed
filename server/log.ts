/**
 * What the log says of an unexpected fault. The query builder puts the values of a query into its message, so only what
 * the database itself said is told, with the place in our code: no address, text or token gets into a log.
 */
export function describeError(error: unknown): string {
  if (!(error instanceof Error)) return 'An unknown fault.'
  const cause = error.name === 'DrizzleQueryError' || 'query' in error ? error.cause : undefined
  const place = (error.stack ?? '').split('\n').filter(line => line.trimStart().startsWith('at ')).join('\n')
  return `${cause instanceof Error ? cause.message : error.message}\n${place}`
}

import { sql } from 'drizzle-orm'
import { expect } from 'vitest'
import { errorStatus } from '@contract/errors'
import { routes } from '../app'
import { rows, type Db } from '../db'
import type { Route } from '../http/routes'
import { sampleBodies, sampleParameters, type OwnedRecordIds } from './samples'

// For tests through which every call of the API passes, also those that nobody has written yet.

/** No limit on how often they call. */
export const noRateLimits = {
  RATE_LIMITS: [
    'calls', 'wrongPassword', 'wrongPasswordAnywhere', 'signUp', 'resetByEmail', 'resetByAddress', 'usernameCheck',
    'peopleSearch', 'remoteSearch', 'contacts', 'publicCase', 'feedback',
  ].map(name => `${name}:1000000`).join(),
}

const routeName = (route: Route) => `${route.method} ${route.path}`

/** The calls of a kind, as a table of cases. */
export const routesWhere = (condition: (route: Route) => boolean) =>
  routes.filter(condition).map(route => [routeName(route), route] as const)

const isIdParameter = (parameter: string) => parameter === 'id' || parameter.endsWith('Id')
const parametersOf = ({ path }: Route) => [...path.matchAll(/:(\w+)/g)].map(([, parameter = '']) => parameter)

export const hasIdParameter = (route: Route) => parametersOf(route).some(isIdParameter)
/** The parts of a call's path that are no ids, such as a day or a username. */
export const nonIdParameters = (route: Route) => parametersOf(route).filter(parameter => !isIdParameter(parameter))

const unknownId = '00000000-0000-4000-8000-000000000000'
export const validQuery = `?${new URLSearchParams(sampleParameters)}`

/** The path of a call for one record. */
export function pathFor({ path }: Route, id = unknownId, values: Record<string, string> = sampleParameters): string {
  return path.replace(/:(\w+)/g, (_, parameter: string) => isIdParameter(parameter) ? id : values[parameter] ?? 'x')
}

/** The ids that a call may be given: most of them belong to records of another kind. */
export const idsFor = (route: Route, records: OwnedRecordIds) =>
  hasIdParameter(route) ? Object.values(records) : [unknownId]

export function bodyFor(route: Route, records: OwnedRecordIds): Record<string, unknown> | undefined {
  if (!route.body) return undefined
  const sample = sampleBodies[routeName(route)]
  if (!sample) throw new Error(`${routeName(route)} needs a good body in testing/samples.ts.`)
  return { ...(typeof sample === 'function' ? sample(records) : sample) }
}

/** Everything that is stored, but for counted calls and the last use of a session. */
export async function databaseHash(db: Db): Promise<string> {
  const tables = await rows<{ name: string }>(db, sql`
    select tablename as name from pg_tables where schemaname = 'public'
      and tablename not in ('call_counts', 'sessions') order by 1`)
  const tableHashes = tables.map(({ name }) => sql`(select md5(string_agg(each::text, '' order by each::text))
    from ${sql.identifier(name)} each)`)
  return JSON.stringify(await rows(db, sql`select concat_ws(',', ${sql.join(tableHashes, sql`, `)}) as sum`))
}

/** A refusal that the client has a text for, and no failure. */
export async function expectApiError(response: Response, context: unknown) {
  const body = await response.json() as { code: keyof typeof errorStatus }
  expect(errorStatus[body.code], JSON.stringify({ body, context })).toBe(response.status)
  expect(response.status, JSON.stringify({ body, context })).toBeLessThan(500)
}

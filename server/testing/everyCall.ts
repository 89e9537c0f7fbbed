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

const nameOf = (route: Route) => `${route.method} ${route.path}`

/** The calls of a kind, as a table of cases. */
export const routesWhere = (wanted: (route: Route) => boolean) =>
  routes.filter(wanted).map(route => [nameOf(route), route] as const)

const isId = (part: string) => part === 'id' || part.endsWith('Id')
const partsOf = ({ path }: Route) => [...path.matchAll(/:(\w+)/g)].map(([, part = '']) => part)

export const hasIdParameter = (route: Route) => partsOf(route).some(isId)
/** The parts of a call's path that are no ids, such as a day or a username. */
export const nonIdParameters = (route: Route) => partsOf(route).filter(part => !isId(part))

const someId = '00000000-0000-4000-8000-000000000000'
export const validQuery = `?${new URLSearchParams(sampleParameters)}`

/** The path of a call for one record. */
export function pathFor({ path }: Route, id = someId, words: Record<string, string> = sampleParameters): string {
  return path.replace(/:(\w+)/g, (_, part: string) => isId(part) ? id : words[part] ?? 'x')
}

/** The ids that a call may be given: most of them belong to records of another kind. */
export const idsFor = (route: Route, own: OwnedRecordIds) => hasIdParameter(route) ? Object.values(own) : [someId]

export function bodyFor(route: Route, own: OwnedRecordIds): Record<string, unknown> | undefined {
  if (!route.body) return undefined
  const sample = sampleBodies[nameOf(route)]
  if (!sample) throw new Error(`${nameOf(route)} needs a good body in testing/samples.ts.`)
  return { ...(typeof sample === 'function' ? sample(own) : sample) }
}

/** Everything that is stored, but for counted calls and the last use of a session. */
export async function databaseHash(db: Db): Promise<string> {
  const tables = await rows<{ name: string }>(db, sql`
    select tablename as name from pg_tables where schemaname = 'public'
      and tablename not in ('call_counts', 'sessions') order by 1`)
  const sums = tables.map(({ name }) => sql`(select md5(string_agg(each::text, '' order by each::text))
    from ${sql.identifier(name)} each)`)
  return JSON.stringify(await rows(db, sql`select concat_ws(',', ${sql.join(sums, sql`, `)}) as sum`))
}

/** A refusal that the client has a text for, and no failure. */
export async function expectApiError(answer: Response, context: unknown) {
  const body = await answer.json() as { code: keyof typeof errorStatus }
  expect(errorStatus[body.code], JSON.stringify({ body, context })).toBe(answer.status)
  expect(answer.status, JSON.stringify({ body, context })).toBeLessThan(500)
}

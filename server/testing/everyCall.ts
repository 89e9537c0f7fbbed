import { sql } from 'drizzle-orm'
import { expect } from 'vitest'
import { errorStatus } from '@contract/errors'
import { routes } from '../app'
import { rows, type Db } from '../db'
import type { Route } from '../http/routes'
import { sampleBodies, sampleParameters, type OwnedRecordIds } from './samples'

// Helpers for tests that cover all routes of the API automatically, including new ones.

/** Settings that practically turn off all rate limits. */
export const noRateLimits = {
  RATE_LIMITS: [
    'calls', 'wrongPassword', 'wrongPasswordAnywhere', 'signUp', 'resetByEmail', 'resetByAddress', 'usernameCheck',
    'peopleSearch', 'remoteSearch', 'contacts', 'publicCase', 'feedback',
  ].map(name => `${name}:1000000`).join(),
}

const routeName = (route: Route) => `${route.method} ${route.path}`

/** The routes that fulfil a condition, as a table for `it.each`. */
export const routesWhere = (condition: (route: Route) => boolean) =>
  routes.filter(condition).map(route => [routeName(route), route] as const)

const isIdParameter = (parameter: string) => parameter === 'id' || parameter.endsWith('Id')
const parametersOf = ({ path }: Route) => [...path.matchAll(/:(\w+)/g)].map(([, parameter = '']) => parameter)

export const hasIdParameter = (route: Route) => parametersOf(route).some(isIdParameter)
/** Path parameters that aren't ids, such as a date or a username. */
export const nonIdParameters = (route: Route) => parametersOf(route).filter(parameter => !isIdParameter(parameter))

const unknownId = '00000000-0000-4000-8000-000000000000'
export const validQuery = `?${new URLSearchParams(sampleParameters)}`

/** The path of a request for one record. */
export function pathFor({ path }: Route, id = unknownId, values: Record<string, string> = sampleParameters): string {
  return path.replace(/:(\w+)/g, (_, parameter: string) => isIdParameter(parameter) ? id : values[parameter] ?? 'x')
}

/** All ids to try in a path, since a route doesn't say which kind of record it needs. */
export const idsFor = (route: Route, records: OwnedRecordIds) =>
  hasIdParameter(route) ? Object.values(records) : [unknownId]

export function bodyFor(route: Route, records: OwnedRecordIds): Record<string, unknown> | undefined {
  if (!route.body) return undefined
  const sample = sampleBodies[routeName(route)]
  if (!sample) throw new Error(`${routeName(route)} needs a good body in testing/samples.ts.`)
  return { ...(typeof sample === 'function' ? sample(records) : sample) }
}

/** A hash of all data except rate limits and sessions, which change with each request. */
export async function databaseHash(db: Db): Promise<string> {
  const tables = await rows<{ name: string }>(db, sql`
    select tablename as name from pg_tables where schemaname = 'public'
      and tablename not in ('call_counts', 'sessions') order by 1`)
  const tableHashes = tables.map(({ name }) => sql`(
    select md5(string_agg(content::text, '' order by content::text)) from ${sql.identifier(name)} content)`)
  return JSON.stringify(await rows(db, sql`select concat_ws(',', ${sql.join(tableHashes, sql`, `)}) as hash`))
}

/** Expects an error that the client can translate, and no internal error. */
export async function expectApiError(response: Response, context: unknown) {
  const body = await response.json() as { code: keyof typeof errorStatus }
  const message = JSON.stringify({ body, context })
  expect(errorStatus[body.code], message).toBe(response.status)
  expect(response.status, message).toBeLessThan(500)
}

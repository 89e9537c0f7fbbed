/*
 * Sends broken input to each route that takes a body, a query or path parameters other than ids.
 * The routes come from `routesWhere`, so a new route is tested without a new test here. Each test
 * logs in a reader, adds records where the route needs them, and passes refused responses to
 * `expectApiError`. For bodies, a hash of the database before and after shows that refusals leave
 * no trace.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { z } from 'zod'
import { useServer } from './testing'
import {
  bodyFor, routesWhere, expectApiError, validQuery, idsFor, pathFor, databaseHash, noRateLimits, nonIdParameters,
} from './testing/everyCall'
import { addOwnedRecords, sampleParameters } from './testing/samples'

// Invalid requests must return an error code, never an internal error, and change nothing.

const server = useServer(noRateLimits)
// The server logs a warning for each value that the database refuses.
beforeEach(() => { vi.spyOn(console, 'warn').mockReturnValue() })

const routesWithBody = routesWhere(route => route.body !== undefined)

const nonObjects = ['', '{', 'null', '[]', '7', '"x"', Buffer.from([0x7b, 0x22, 0xff, 0xfe, 0x22, 0x3a, 0x31, 0x7d])]

it.each(routesWithBody)('%s rejects bodies that aren’t objects', async (_, route) => {
  const reader = await server.reader('reader')
  const before = await databaseHash(server.db)
  for (const body of nonObjects) {
    // `server.request` sends the body as it is. The headers that a reader's `send` would take care
    // of are therefore set by hand.
    const response = await server.request(pathFor(route), {
      method: route.method, body, headers: { 'X-Ruvo': '1', Authorization: `Bearer ${reader.token}` },
    })
    await expectApiError(response, body)
  }
  expect(await databaseHash(server.db)).toBe(before)
})

const oddValues = [null, {}, [], [null], -1, 1e300, 0.1, '', 'a\u0000b', '\ud800', '2025-02-30', 'x'.repeat(10_000)]

it.each(routesWithBody)('%s accepts a valid body, and never returns an internal error for invalid fields', async (name, route) => {
  const owner = await server.reader('owner')
  const records = await addOwnedRecords(server.db, owner)
  const validBody = bodyFor(route, records) ?? {}
  const send = (id: string, body: object) => owner.send(route.method, pathFor(route, id) + validQuery, body)
  let acceptedId: string | undefined
  // Not every id fits the route. The search stops at the first that is accepted, so the valid body
  // takes effect only once.
  for (const id of idsFor(route, records)) if (!acceptedId && (await send(id, validBody)).ok) acceptedId = id
  if (!acceptedId) throw new Error(`${name} takes none of the records and bodies in testing/samples.ts.`)

  const refusedBodies: object[] = []
  // Only one field is odd at a time, so that the other fields don't cause the refusal. A body with
  // 2 fields gives 2 × 12 = 24 odd bodies.
  const oddBodies = Object.keys(validBody).flatMap(field => oddValues.map(value => ({ ...validBody, [field]: value })))
  for (const body of oddBodies) {
    const response = await send(acceptedId, body)
    // An odd value can be valid for a field, such as null for an optional one.
    if (response.ok) continue
    await expectApiError(response, body)
    // The schema rejects the others before anything can change, as the test above shows.
    if (route.body?.safeParse(body).success) refusedBodies.push(body)
  }
  // The first round also contained accepted bodies, which may change data. Only a second round
  // with nothing but refused ones allows the hashes to be compared.
  const before = await databaseHash(server.db)
  for (const body of refusedBodies) await send(acceptedId, body)
  expect(await databaseHash(server.db)).toBe(before)
})

/**
 * The row of nines exceeds 64-bit integers. The first and last dates are valid, but a step beyond
 * them leaves the years 1 to 9999.
 */
const oddTexts = [
  '', '\0', '-1', '0', '99999999999999999999', '2025-02-30', '0001-01-01', '9999-12-31', '9999-12', '9999', 'x'.repeat(3000),
]

it.each(routesWhere(route => route.query !== undefined))('%s never returns an internal error for invalid query parameters', async (_, route) => {
  const owner = await server.reader('owner')
  // A query schema that isn't a plain object has no `shape` to read the names from, so they are
  // listed here.
  const fields = route.query instanceof z.ZodObject ? Object.keys(route.query.shape) : ['format', 'set']
  const queries = fields.flatMap(field => oddTexts.map(text => ({ ...sampleParameters, [field]: text })))
  for (const id of idsFor(route, await addOwnedRecords(server.db, owner))) {
    for (const query of [sampleParameters, ...queries]) {
      const response = await owner.send(route.method, `${pathFor(route, id)}?${new URLSearchParams(query)}`)
      if (!response.ok) await expectApiError(response, query)
      // This id belongs to another kind of record.
      if (response.status === 404) break
    }
  }
})

it.each(routesWhere(route => nonIdParameters(route).length > 0))('%s never returns an internal error for invalid path parameters', async (_, route) => {
  const owner = await server.reader('owner')
  const records = await addOwnedRecords(server.db, owner)
  // The first two are sent unencoded, because they can't be decoded as UTF-8. The others are
  // encoded, so they reach the route as the texts above.
  for (const text of ['%ff', '%', ...oddTexts.map(encodeURIComponent)]) {
    const parameters = Object.fromEntries(nonIdParameters(route).map(name => [name, text]))
    const path = pathFor(route, records.challengeId, parameters)
    const response = await owner.send(route.method, path + validQuery, bodyFor(route, records))
    if (!response.ok) await expectApiError(response, text)
  }
})

it('rejects a body above the size limit', async () => {
  const reader = await server.reader('reader')
  // The bio alone is 1 MiB, and the JSON around it makes the body slightly larger.
  expect(await reader.errorCode('PATCH', '/me', { bio: 'x'.repeat(1024 * 1024) })).toBe('too_large')
})

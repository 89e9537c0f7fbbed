/*
 * Repeats POST requests whose body has an id chosen by the client. The owner's repeat must
 * succeed, another reader's must get 404, and neither may change the database.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { z } from 'zod'
import { useServer } from './testing'
import { bodyFor, routesWhere, idsFor, pathFor, databaseHash } from './testing/everyCall'
import { addOwnedRecords } from './testing/samples'

// If a response gets lost, the client repeats the request with the same id.

const server = useServer()
const routesWithClientId = routesWhere(({ method, body }) => method === 'POST' && body instanceof z.ZodObject && 'id' in body.shape)

it.each(routesWithClientId)('%s creates one record if a request is repeated, and hides it from other readers', async (_, route) => {
  const owner = await server.reader('owner')
  const otherReader = await server.reader('other')
  const records = await addOwnedRecords(server.db, owner)
  const body = { ...bodyFor(route, records), id: randomUUID() }
  const send = (reader: typeof owner, id: string) => reader.send(route.method, pathFor(route, id), body)
  // Tries the candidate ids for the path until one is accepted. That request creates the record,
  // and later candidates are skipped.
  let acceptedId = ''
  for (const id of idsFor(route, records)) if (!acceptedId && (await send(owner, id)).ok) acceptedId = id
  expect(acceptedId).not.toBe('')

  // The hash is taken after the first success, so any difference below comes from the repeated
  // requests.
  const before = await databaseHash(server.db)
  expect((await send(owner, acceptedId)).status).toBeLessThan(300)
  expect((await send(otherReader, acceptedId)).status).toBe(404)
  expect(await databaseHash(server.db)).toBe(before)
})

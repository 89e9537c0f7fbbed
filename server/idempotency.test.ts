import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { z } from 'zod'
import { useServer } from './testing'
import { bodyFor, routesWhere, idsFor, pathFor, databaseHash } from './testing/everyCall'
import { addOwnedRecords } from './testing/samples'

// An answer gets lost, and the client sends the same again.

const server = useServer()
const routesWithClientId = routesWhere(({ method, body }) => method === 'POST' && body instanceof z.ZodObject && 'id' in body.shape)

it.each(routesWithClientId)('%s makes one thing of what has one id, and gives it to nobody else', async (_, route) => {
  const owner = await server.reader('owner')
  const otherReader = await server.reader('other')
  const records = await addOwnedRecords(server.db, owner)
  const body = { ...bodyFor(route, records), id: randomUUID() }
  const send = (reader: typeof owner, id: string) => reader.send(route.method, pathFor(route, id), body)
  let acceptedId = ''
  for (const id of idsFor(route, records)) if (!acceptedId && (await send(owner, id)).ok) acceptedId = id
  expect(acceptedId).not.toBe('')

  const before = await databaseHash(server.db)
  expect((await send(owner, acceptedId)).status).toBeLessThan(300)
  expect((await send(otherReader, acceptedId)).status).toBe(404)
  expect(await databaseHash(server.db)).toBe(before)
})

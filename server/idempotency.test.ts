import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { z } from 'zod'
import { useServer } from './testing'
import { bodyFor, routesWhere, idsFor, pathFor, databaseHash } from './testing/everyCall'
import { addOwnedRecords } from './testing/samples'

// An answer gets lost, and the client sends the same again.

const server = useServer()
const takesOwnId = routesWhere(({ method, body }) => method === 'POST' && body instanceof z.ZodObject && 'id' in body.shape)

it.each(takesOwnId)('%s makes one thing of what has one id, and gives it to nobody else', async (_, route) => {
  const owner = await server.reader('owner')
  const other = await server.reader('other')
  const own = await addOwnedRecords(server.db, owner)
  const body = { ...bodyFor(route, own), id: randomUUID() }
  const send = (reader: typeof owner, record: string) => reader.send(route.method, pathFor(route, record), body)
  let record = ''
  for (const id of idsFor(route, own)) if (!record && (await send(owner, id)).ok) record = id
  expect(record).not.toBe('')

  const before = await databaseHash(server.db)
  expect((await send(owner, record)).status).toBeLessThan(300)
  expect((await send(other, record)).status).toBe(404)
  expect(await databaseHash(server.db)).toBe(before)
})

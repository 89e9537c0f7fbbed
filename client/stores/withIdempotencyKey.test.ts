/*
 * Records the id of each attempt to check when an input keeps its id and when it gets a new one.
 */
import { expect, test } from 'vitest'
import { ApiError } from '@/core/api'
import { readerChanged } from './events'
import { withIdempotencyKey } from './withIdempotencyKey'

test('the same input keeps its id until a request succeeds or another reader signs in', async () => {
  const ids: string[] = []
  let error: ApiError | null = new ApiError(0, 'offline')
  const add = withIdempotencyKey(async (id, name: string) => {
    ids.push(id)
    if (error) throw error
    return name
  })
  // Empties the list as it counts, so each count covers only the attempts since the last one.
  // That's why the length is read first below.
  const countDifferentIds = () => new Set(ids.splice(0)).size

  await expect(add('Sea')).rejects.toMatchObject({ code: 'offline' })
  await expect(add('Sea')).rejects.toMatchObject({ code: 'offline' })
  expect([ids.length, countDifferentIds()], 'each call is sent twice').toEqual([4, 1])
  await readerChanged.trigger()
  await expect(add('Sea')).rejects.toMatchObject({ code: 'offline' })
  const [id] = ids

  error = null
  await add('Sky')
  await add('Sea')
  expect(ids.at(-1)).toBe(id)
  await add('Sea')
  // Five attempts remain: 'Sea' twice offline and once more with the same id, 'Sky' with its own,
  // and the last 'Sea' with a new one.
  expect(countDifferentIds(), 'one lost, one with another name, and a new one with the same name').toBe(3)
})

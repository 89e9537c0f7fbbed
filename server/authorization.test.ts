/*
 * Checks access rules across the route table instead of listing calls by hand, so a newly
 * registered route is covered as well. The first sweeps test for the session, the CSRF header, and
 * strangers who use another reader's IDs. The last test searches responses for recognisable facts
 * about one owner and compares who sees which of them at each privacy level.
 */
import { eq } from 'drizzle-orm'
import { expect, it } from 'vitest'
import { visibilities, type Visibility } from '@contract/keys'
import { readerSettings, reviews, users } from './db/schema'
import { befriend, block, useServer, type Caller } from './testing'
import {
  bodyFor, routesWhere, expectApiError, validQuery, idsFor, hasIdParameter, pathFor, databaseHash, noRateLimits,
} from './testing/everyCall'
import { openToStrangers, addOwnedRecords, sampleBodies } from './testing/samples'

/**
 * The sweeps send far more calls than the usual limits would let through.
 */
const server = useServer(noRateLimits)

it.each(routesWhere(route => route.access === 'reader'))('%s requires a session', async (_, route) => {
  // The session is looked up before IDs and bodies are checked, so the request needs no valid
  // input.
  expect(await server.guest.errorCode(route.method, pathFor(route))).toBe('unauthorized')
})

it.each(routesWhere(route => route.method !== 'GET' && !route.csrfExempt))('%s rejects requests without the CSRF header', async (_, route) => {
  // A guest will do: the CSRF check runs before the route looks for a session, so the answer is
  // 403 rather than `unauthorized`.
  const response = await server.guest.send(route.method, pathFor(route), undefined, { 'X-Ruvo': '' })
  expect([response.status, await response.json()]).toEqual([403, { code: 'csrf' }])
})

/**
 * Picks routes that can point at someone's record, through an ID in the path or through a sample
 * body built from the owner's records. Those in `openToStrangers` are left out.
 */
const recordRoutes = routesWhere(route => route.access === 'reader')
  .filter(([name, route]) => (hasIdParameter(route) || typeof sampleBodies[name] === 'function') && !(name in openToStrangers))

it.each(recordRoutes)('%s neither shows nor changes another reader’s records', async (name, route) => {
  const [owner, stranger] = [await server.reader('owner'), await server.reader('stranger')]
  const records = await addOwnedRecords(server.db, owner)
  // Taken after both readers and the records exist, so a different hash at the end means that one
  // of the stranger's calls wrote something, whatever it answered.
  const before = await databaseHash(server.db)
  for (const id of idsFor(route, records)) {
    const response = await stranger.send(route.method, pathFor(route, id) + validQuery, bodyFor(route, records))
    // The answer is the same as for a record that doesn't exist, so a stranger can't find out
    // which IDs are real.
    if (hasIdParameter(route)) expect([response.status, await response.json()]).toEqual([404, { code: 'not_found' }])
    else await expectApiError(response, name)
  }
  expect(await databaseHash(server.db)).toBe(before)
})

/** Finds the owner's data from `addOwnedRecords` in a response. */
const ownerFacts: Record<string, (text: string) => boolean> = {
  name: text => text.includes('"username":"owner"'),
  book: text => text.includes('"username":"owner"') && text.includes('Hers alone'),
  // Match whole values, since ids and times can contain the same digits.
  progress: text => /:(41\.25|4321)[,}]/.test(text),
  review: text => text.includes('Her review'),
  // The key `rating` counts as the owner's own stars. The pattern for `average` skips that key, so
  // `"mean":0.5}` would match there but `"rating":0.5}` wouldn't.
  stars: text => text.includes('"rating":0.5'),
  // No other figure in the owner's records is 0.5.
  average: text => /"(?!rating")\w+":0\.5[,}]/.test(text),
  bookcase: text => text.includes('Her shelf'),
  // Appears in none of the expected lists, so a match for any caller fails the test.
  secrets: text => /Her message|Her club|owner@example/.test(text),
}

it('no route shows others more than the owner’s privacy settings allow', async () => {
  const owner = await server.reader('owner')
  const callers = {
    friend: await server.reader('fellow'),
    stranger: await server.reader('stranger'),
    guest: server.guest,
    blocked: await server.reader('blocked'),
  }
  const records = await addOwnedRecords(server.db, owner)
  await befriend(server.db, owner, callers.friend)
  await block(server.db, owner, callers.blocked)
  const allow = (level: Visibility) => server.db.update(readerSettings)
    .set({ shelvesVisibility: level, reviewsVisibility: level, progressVisibility: level })
    .where(eq(readerSettings.userId, owner.id))

  // Collect all paths that a friend can open while everything is public.
  await allow('everyone')
  const openPaths: string[] = []
  // The event stream is left out because its response doesn't end, and reading its text would wait
  // forever.
  for (const [, route] of routesWhere(({ method, path }) => method === 'GET' && path !== '/social/stream')) {
    for (const id of idsFor(route, records)) {
      const path = pathFor(route, id) + validQuery
      if ((await callers.friend.send('GET', path)).ok) openPaths.push(path)
    }
  }
  const factsSeenBy = async (caller: Caller) => {
    // Status codes are ignored, since a refused request simply contributes no facts.
    const texts = await Promise.all(openPaths.map(async path => (await caller.send('GET', path)).text()))
    // Keeps the order of `ownerFacts`. The expected lists must follow it, because `toEqual`
    // compares arrays in order.
    return Object.keys(ownerFacts).filter(fact => texts.some(text => ownerFacts[fact]?.(text)))
  }
  // Four callers over five rounds (three levels, private reviews, deleted) make 20 requests per
  // open path, hence the long timeout.
  const factsSeenByAll = async () => Object.fromEntries(
    await Promise.all(Object.entries(callers).map(async ([name, caller]) => [name, await factsSeenBy(caller)])))

  const byLevel: Record<string, unknown> = {}
  // The levels run one after another, because they all change the same settings row.
  for (const level of visibilities) {
    await allow(level)
    byLevel[level] = await factsSeenByAll()
  }
  // Opens everything again, so whatever disappears in the next round is due to the reviews' own
  // visibility.
  await allow('everyone')
  await server.db.update(reviews).set({ visibility: 'private' })
  const privateReviews = await factsSeenByAll()
  await server.db.update(reviews).set({ visibility: 'everyone' })
  // The reviews are public again by now, so only the erasure mark can hide anything in the last
  // round, which runs inside the `expect` below.
  await server.db.update(users).set({ erasureAt: new Date() }).where(eq(users.id, owner.id))

  const basicFacts = ['name', 'book', 'progress']
  const friendFacts = [...basicFacts, 'review', 'stars', 'average']
  // A friend sees the shelf only at the level `everyone`; at `friends` it's already hidden.
  const allFacts = [...friendFacts, 'bookcase']
  // Blocked readers may still get an average that includes the owner's stars, but never the name
  // or the review behind it.
  expect({ ...byLevel, privateReviews, deleted: await factsSeenByAll() }).toEqual({
    everyone: { friend: allFacts, stranger: allFacts, guest: ['stars', 'bookcase'], blocked: ['average'] },
    friends: { friend: friendFacts, stranger: ['name', 'average'], guest: [], blocked: ['average'] },
    private: { friend: ['name'], stranger: ['name'], guest: [], blocked: [] },
    privateReviews: {
      friend: [...basicFacts, 'bookcase'], stranger: [...basicFacts, 'bookcase'], guest: ['bookcase'], blocked: [],
    },
    deleted: { friend: [], stranger: [], guest: [], blocked: [] },
  })
}, 120_000)

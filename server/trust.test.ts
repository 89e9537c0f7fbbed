/*
 * Checks rules that hold across the API by making test cases from the `routes` table, so a new
 * route is covered once it is registered there. The groups cover missing sessions, forged
 * requests, records of other readers and malformed input. Several tests compare `stored()` before
 * and after their requests to prove that a refusal wrote nothing. Routes with a body need an entry
 * in the samples, or `sampleFor` throws.
 */
import { sql } from 'drizzle-orm'
import { describe, expect, it } from 'vitest'
import { errorStatus } from '@contract/errors'
import { routes } from './app'
import { rows } from './db'
import { utcDay } from './http/days'
import type { Route } from './http/routes'
import { useServer, type Caller } from './testing'
import { openToStrangers, ownRecords, samples, type OwnRecords } from './testing/samples'

// Every call of the API passes through here, also those that nobody has written yet.

const server = useServer({ RATE_LIMITS: 'calls:1000000,wrongPassword:1000000,signUp:1000000,feedback:1000000' })

const named = (wanted: (route: Route) => boolean) => routes.filter(wanted)
  .map(route => [`${route.method} ${route.path}`, route] as const)

/**
 * Only ids get the given value: `/challenges/:id/slots/:key` becomes `/challenges/<id>/slots/x`.
 */
const pathWith = (route: Route, id: string) => route.path.replace(/:(\w+)/g, (_, name: string) =>
  name === 'id' || name.endsWith('Id') ? id : 'x')

const someId = '00000000-0000-4000-8000-000000000000'

/** Everything that is stored, but for counted calls and the last use of a session. */
async function stored(): Promise<string> {
  const tables = await rows<{ name: string }>(server.db, sql`
    select tablename as name from pg_tables where schemaname = 'public'
      and tablename not in ('call_counts', 'sessions') order by 1`)
  // Each table becomes one hash of its rows as text. The rows are sorted first, since PostgreSQL
  // promises no order without it and equal data could then give different hashes. An empty table
  // yields null, which `concat_ws` leaves out.
  const sums = tables.map(({ name }) => sql`(select md5(string_agg(each::text, '' order by each::text))
    from ${sql.identifier(name)} each)`)
  return JSON.stringify(await rows(server.db, sql`select concat_ws(',', ${sql.join(sums, sql`, `)}) as sum`))
}

/**
 * A code that the contract doesn't know gives `undefined`, which matches no status, so the check
 * fails. The context in the message shows which input caused it.
 */
async function expectRefusal(answer: Response, context: unknown) {
  const body = await answer.json() as { code: keyof typeof errorStatus }
  expect(errorStatus[body.code], JSON.stringify({ body, context })).toBe(answer.status)
  expect(answer.status, JSON.stringify({ body, context })).toBeLessThan(500)
}

it.each(named(route => route.access === 'reader'))('%s needs a session', async (_, route) => {
  expect(await server.guest.refusal(route.method, pathWith(route, someId))).toBe('unauthorized')
})

// The guest has no session either, yet `csrf` is expected rather than `unauthorized`, so the
// header must be checked before the session.
it.each(named(route => route.method !== 'GET' && !route.signed))('%s refuses forged requests', async (_, route) => {
  const answer = await server.guest.send(route.method, pathWith(route, someId), undefined, { 'X-Ruvo': '' })
  expect([answer.status, await answer.json()]).toEqual([403, { code: 'csrf' }])
})

describe('records of somebody else', () => {
  it.each(named(route => route.access === 'reader' && /:(id|\w+Id)\b/.test(route.path)))(
    '%s hides them from a stranger and changes none', async (name, route) => {
      if (name in openToStrangers) return
      const [owner, stranger] = [await server.reader('owner'), await server.reader('stranger')]
      const own = await ownRecords(server.db, owner)
      // Taken after the readers and records are stored, since those writes would otherwise count
      // as changes.
      const before = await stored()
      // A route doesn't say which kind of record its id means, so each is tried. The answer must
      // be the same for a foreign record as for an unknown one, which keeps its existence hidden.
      for (const id of Object.values(own)) {
        const answer = await send(stranger, name, route, id, own)
        expect([answer.status, await answer.json()]).toEqual([404, { code: 'not_found' }])
      }
      expect(await stored()).toBe(before)
    })
})

function send(caller: Caller, name: string, route: Route, id: string, own: OwnRecords) {
  const query = route.query ? `?today=${utcDay()}&topic=0` : ''
  // A route without a body gives `undefined` here, so no sample is looked up for it.
  return caller.send(route.method, pathWith(route, id) + query, route.body && sampleFor(name, own))
}

function sampleFor(name: string, own: OwnRecords): Record<string, unknown> {
  const sample = samples[name]
  if (!sample) throw new Error(`${name} needs a good body in testing/samples.ts.`)
  return { ...(typeof sample === 'function' ? sample(own) : sample) }
}

describe('malformed input', () => {
  const bodies = named(route => route.body !== undefined)
  const noObjects = ['', '{', 'null', '[]', '7', '"x"', Buffer.from([0x7b, 0x22, 0xff, 0xfe, 0x22, 0x3a, 0x31, 0x7d])]
  // Among these are a NUL character, which PostgreSQL can't store in text, half of a surrogate
  // pair, and a day that looks like a date but doesn't exist.
  const odd = [null, {}, [], [null], -1, 1e300, 0.1, '', 'a\u0000b', '\ud800', '2025-02-30', 'x'.repeat(10_000)]

  it.each(bodies)('%s refuses what is no object, and changes nothing', async (_, route) => {
    const reader = await server.reader('reader')
    const before = await stored()
    for (const body of noObjects) {
      // Sent without the caller's `send`, because the body must arrive exactly as given. The
      // headers for the session and against forgery are therefore set by hand, so that the body is
      // what gets refused.
      const answer = await server.request(pathWith(route, someId), {
        method: route.method, body, headers: { 'X-Ruvo': '1', Authorization: `Bearer ${reader.token}` },
      })
      await expectRefusal(answer, body)
    }
    expect(await stored()).toBe(before)
  })

  it.each(bodies)('%s never fails on an odd value', async (name, route) => {
    const reader = await server.reader('reader')
    const own = await ownRecords(server.db, reader)
    const sample = sampleFor(name, own)
    for (const field of Object.keys(sample)) {
      for (const value of odd) {
        // Only one field is replaced at a time. The others stay valid, so they can't cause a
        // refusal that hides how this field is handled.
        const answer = await reader.send(route.method, pathWith(route, someId), { ...sample, [field]: value })
        // A route may accept an odd value, so only refusals are checked.
        if (!answer.ok) await expectRefusal(answer, { field, value })
      }
    }
  })

  it.each(named(route => route.query !== undefined))('%s never fails on an odd query', async (_, route) => {
    const reader = await server.reader('reader')
    for (const value of ['', '%00', '-1', '99999999999999999999', '2025-02-30', '%ff', '9999-12-31', '0001-01-01']) {
      const names = ['today', 'date', 'from', 'to', 'month', 'year', 'q', 'username', 'lang', 'topic', 'a', 'b', 'tab']
      // The values aren't encoded again, so the server itself has to decode `%00` and the invalid
      // UTF-8 of `%ff`.
      const query = names.map(key => `${key}=${value}`).join('&')
      const answer = await reader.send(route.method, `${pathWith(route, someId)}?${query}`)
      if (!answer.ok) await expectRefusal(answer, value)
    }
    // Days at the edges of the four-digit years, where stepping one day or month further leaves
    // the range: the day before `0001-01-01` has no such form.
    for (const day of ['0001-01-01', '0002-01-01', '9998-12-31', '9999-12-31']) {
      const query = `today=${day}&date=${day}&month=${day.slice(0, 7)}&year=2025&a=year:2025&b=period:${day}..${day}&from=${day}`
      const answer = await reader.send(route.method, `${pathWith(route, someId)}?${query}`)
      if (!answer.ok) await expectRefusal(answer, day)
    }
  })

  it('refuses a body above the limit', async () => {
    const reader = await server.reader('reader')
    // The text alone has 1,048,576 characters, and the JSON around it makes the body slightly
    // larger than 1 MiB.
    expect(await reader.refusal('PATCH', '/me', { bio: 'x'.repeat(1024 * 1024) })).toBe('too_large')
  })
})

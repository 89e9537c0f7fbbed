/*
 * Tests the whole app through requests: its settings, what it logs, and the event stream. Each
 * group has a server of its own, configured where it's declared. The stream tests depend on order:
 * a stream is opened and its first event read before anything is published, and each further read
 * takes one event. To show that an event was not sent, they publish another one afterwards and
 * expect that one first.
 */
import { eq, sql } from 'drizzle-orm'
import { describe, expect, it, vi } from 'vitest'
import type { ChatMessage } from '@contract/records'
import { now } from './clock'
import { messages, sessions } from './db/schema'
import { publishEvent } from './live'
import { addBuddyRead, addWork, befriend, block, useServer, type TestReader } from './testing'

describe('settings', () => {
  const server = useServer({
    TRUST_PROXY: '1', DENY_LIST: '203.0.113.7, 2001:db8::/32', RATE_LIMITS: 'calls:5', NATIVE_ORIGINS: 'capacitor://localhost',
  })
  const sendFrom = (address: string) => server.guest.send('GET', '/version', undefined, { 'X-Forwarded-For': `1.1.1.1, ${address}` })

  it('rejects requests from the addresses in DENY_LIST', async () => {
    // The second address lies within the denied /32 range, the third is the first one written as
    // IPv6, and the fourth is a neighbour that isn't denied.
    const statuses = await Promise.all(['203.0.113.7', '2001:db8::5', '::ffff:203.0.113.7', '203.0.113.8'].map(sendFrom))
    expect(statuses.map(response => response.status)).toEqual([403, 403, 403, 200])
  })

  it('limits requests per session, and per address if there is no session', async () => {
    const [ada, bo] = [await server.reader('ada'), await server.reader('bo')]
    // With a limit of 5, two of the seven calls are refused. They run at once, so which two
    // doesn't matter.
    const codes = await Promise.all(Array.from({ length: 7 }, () => ada.send('GET', '/me')))
    expect(codes.filter(response => response.status === 429)).toHaveLength(2)
    await bo.get('/me')
    // Five calls use up the limit of this address. The sixth gets 429, while another address still
    // gets through.
    for (let call = 0; call < 5; call++) await sendFrom('192.0.2.1')
    expect([(await sendFrom('192.0.2.1')).status, (await sendFrom('192.0.2.2')).status]).toEqual([429, 200])
  })

  // The native origin is allowed without the credentials header, and an unknown origin gets
  // neither header.
  it.each([
    ['https://ruvo.test', 'https://ruvo.test', 'true'],
    ['capacitor://localhost', 'capacitor://localhost', null],
    ['https://evil.test', null, null],
  ])('the allowed origin for requests from %s is %s, and Access-Control-Allow-Credentials is %s', async (origin, allowed, credentials) => {
    // The preflight and the actual request must agree. A guest may not read `/me`, but only the
    // headers matter here, and refusals need them too.
    for (const method of ['OPTIONS', 'GET', 'PATCH']) {
      const { headers } = await server.guest.send(method, '/me', undefined, { Origin: origin })
      expect(headers.get('Access-Control-Allow-Origin')).toBe(allowed)
      expect(headers.get('Access-Control-Allow-Credentials')).toBe(credentials)
    }
  })
})

describe('the log', () => {
  const server = useServer()

  // Both queries bind `secret` as a parameter, so a careless log of the error could reveal it. The
  // missing table is an unexpected error, the invalid UUID a refused value.
  it.each([
    ['an unexpected error', 'error', sql`select ${'secret'} from nowhere`, 'relation "nowhere" does not exist'],
    ['a value that the database refuses', 'warn', sql`select ${'secret'}::uuid`, 'PostgreSQL refused a value (error 22P02)'],
  ] as const)('logs the route of %s, but neither the URL nor any value', async (_, level, query, message) => {
    const log = vi.spyOn(console, level).mockReturnValue()
    // Provokes a real error from the database and then has the next `execute` fail with it, so the
    // app handles an error of the genuine shape.
    const fault: unknown = await server.db.execute(query).catch(error => error)
    vi.spyOn(server.db, 'execute').mockRejectedValueOnce(fault)
    // The path and the query both contain `secret`, so logging either part of the URL would fail
    // the last check.
    await server.guest.send('GET', '/public/k/secret?from=secret')
    const lines = log.mock.calls.join('\n')
    expect(lines).toContain(`GET /public/k/:token: ${message}`)
    expect(lines).not.toContain('secret')
  })
})

describe('the event stream', () => {
  const server = useServer()

  async function listen(reader: TestReader) {
    // Blanks the CSRF header, because a browser's EventSource can't send custom headers and the
    // stream must open without it.
    const response = await reader.send('GET', '/social/stream', undefined, { 'X-Ruvo': '' })
    expect(response.headers.get('Content-Type')).toContain('text/event-stream')
    const text = response.body?.pipeThrough(new TextDecoderStream()).getReader()
    const next = async () => (await text?.read())?.value
    // Waiting for the ready event makes sure that the stream is running before a test publishes
    // anything. The returned function gives undefined once the stream has ended.
    expect(await next()).toBe('event: ready\ndata: {}\n\n')
    return next
  }

  it('sends messages as each reader sees them, hides those of blocked readers, and ends with the session', async () => {
    const [ada, bo, cy] = [await server.reader('ada'), await server.reader('bo'), await server.reader('cy')]
    await befriend(server.db, ada, bo)
    await block(server.db, cy, ada)
    const streams = await Promise.all([ada, bo, cy].map(listen))
    // Cy is addressed as well, despite having blocked Ada, so it's up to the server to leave the
    // message out.
    const everybody = [ada.id, bo.id, cy.id]

    const groupReadId = await addBuddyRead(server.db, { workId: await addWork(server.db, 'Emma') })
    await server.db.transaction(async tx => {
      const [message] = await tx.insert(messages).values({ readId: groupReadId, topic: 0, authorId: ada.id, body: 'Hi' })
        .returning()
      await publishEvent(tx, { kind: 'message', to: everybody, messageId: message?.id ?? '' })
    })
    await server.db.transaction(tx => publishEvent(tx, { kind: 'update', to: everybody, groupReadId }))

    const update = `event: update\ndata: {"groupReadId":"${groupReadId}"}\n\n`
    const [adasEvent, bosEvent, cysEvent] = await Promise.all(streams.map(next => next()))
    // Cy's first event is already the update, so the message was skipped rather than delayed.
    expect(cysEvent).toBe(update)
    // One message yields a different event per reader: `mine` is true for Ada, who wrote it, and
    // false for Bo.
    expect([adasEvent, bosEvent].map(text => (JSON.parse(text?.split('data: ')[1] ?? '') as ChatMessage).mine)).toEqual([true, false])
    expect(await streams[0]?.()).toBe(update)

    await bo.post('/auth/logout')
    // Bo hasn't read the update yet. It still arrives after the logout, and only then does the
    // stream end.
    expect(await streams[1]?.()).toBe(update)
    expect(await streams[1]?.()).toBeUndefined()
    expect(await server.db.$count(sessions, eq(sessions.userId, bo.id))).toBe(0)
  })

  it('closes a reader’s first stream when they open too many', async () => {
    const ada = await server.reader('ada')
    const [first] = [await listen(ada), await listen(await server.reader('bo'))]
    // Opens 29 more streams, 30 with the first. The one after the loop is the 31st, and by then
    // the first must be closed.
    for (let opened = 1; opened < 30; opened++) await listen(ada)
    const last = await listen(ada)
    expect(await first()).toBeUndefined()
    await server.db.transaction(tx => publishEvent(tx, { kind: 'update', to: [ada.id] }))
    expect(await last()).toBe('event: update\ndata: {}\n\n')
  })

  it('sends no event if the transaction fails', async () => {
    const ada = await server.reader('ada')
    const next = await listen(ada)
    await expect(server.db.transaction(async tx => {
      await publishEvent(tx, { kind: 'update', to: [ada.id], groupReadId: 'never' })
      throw new Error(`${now()}`)
    })).rejects.toThrow()
    await server.db.transaction(tx => publishEvent(tx, { kind: 'update', to: [ada.id] }))
    // If the event of the failed transaction had been sent, it would come first here, with `never`
    // as its ID.
    expect(await next()).toBe('event: update\ndata: {}\n\n')
  })
})

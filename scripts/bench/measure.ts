import { join } from 'node:path'
import type { PGlite } from '@electric-sql/pglite'
import { sql } from 'drizzle-orm'
import { makeApp, routes } from '../../server/app'
import { readConfig } from '../../server/config'
import { firstRow, openDatabase, type Db } from '../../server/db'
import { sessions } from '../../server/db/schema'
import { hashToken, newToken } from '../../server/http/access'
import { openEventStreams } from '../../server/live'
import { benchmarkRequests } from './calls'

const rounds = 40

type Call = () => Promise<unknown>

export async function measure(folder: string, readers: string[], only: string[]) {
  const database = await openDatabase({ folder: join(folder, 'db') })
  const { db } = database
  const config = readConfig({ CATALOGUE_URL: '', RATE_LIMITS: 'calls:10000000,peopleSearch:10000000,publicCase:10000000' })
  const app = makeApp({ db, config, mail: { send: async () => {} }, eventStreams: await openEventStreams(database) })
  const queries = listenIn(db)

  for (const reader of readers) {
    const token = await signIn(db, reader)
    const headers = { 'X-Ruvo': '1', Authorization: `Bearer ${token}` }
    const calls = Object.entries(await benchmarkRequests(db, reader))
      .filter(([name]) => !only.length || only.includes(name.slice(4)))
    const table: Record<string, object> = {}
    for (const [name, path] of calls) {
      const ask = async () => (await app.request(`/api${path}`, { headers })).arrayBuffer()
      const { status } = await app.request(`/api${path}`, { headers })
      if (status !== 200) console.log(`${name} returned status ${status}.`)
      const answer = await ask()
      const heard = await queries.during(ask)
      const [whole, below] = await sideBySide(ask, async () => { for (const query of heard) await query.run() })
      if (only.length) await explainSlow(heard)
      table[name] = {
        kB: +(answer.byteLength / 1000).toFixed(1), median: share(whole, 0.5), '99 %': share(whole, 0.99),
        queries: share(below, 0.5), above: +(share(whole, 0.5) - share(below, 0.5)).toFixed(1),
      }
    }
    const { books } = await firstRow<{ books: number }>(db, sql`
      select count(*)::int as books from user_books join users on users.id = user_id where username = ${reader}`) ?? {}
    console.log(`\nA reader with ${books} books, in milliseconds`)
    console.table(table)
    const missing = routes.filter(route => route.method === 'GET' && !calls.some(([name]) => name === `GET ${route.path}`))
    if (!only.length) console.log(`Not measured: ${missing.map(route => route.path).join(', ')}`)
  }
  console.log(`\nResident memory: ${Math.round(process.memoryUsage.rss() / 1024 ** 2)} MB`)
  process.exit()
}

async function signIn(db: Db, username: string): Promise<string> {
  const token = newToken()
  const user = await firstRow<{ id: string }>(db, sql`select id from users where username = ${username}`)
  await db.insert(sessions).values({ userId: user?.id ?? '', tokenHash: hashToken(token), label: 'Bench' })
  return token
}

/** Measures calls alternately, so that other load on the machine affects all of them equally. */
async function sideBySide(...calls: Call[]): Promise<number[][]> {
  const times: number[][] = calls.map(() => [])
  for (let round = 0; round < rounds; round++) {
    for (const [index, call] of calls.entries()) {
      const started = performance.now()
      await call()
      times[index]?.push(performance.now() - started)
    }
  }
  return times
}

function share(times: number[] = [], part: number): number {
  const sorted = times.toSorted((a, b) => a - b)
  return +(sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * part))] ?? 0).toFixed(1)
}

interface Query {
  run: () => Promise<unknown>
  explain: () => Promise<string>
}

/** Records the queries of a request, so that they can be measured alone. */
function listenIn(db: Db) {
  const client = (db as unknown as { $client: PGlite }).$client
  const query = client.query.bind(client)
  let heard: Query[] = []
  client.query = (text, values, options) => {
    heard.push({
      run: () => query(text, values, options),
      explain: async () => {
        const plan = await query<{ 'QUERY PLAN': string }>(`explain (analyze, buffers) ${text}`, values)
        return [text, ...plan.rows.map(row => row['QUERY PLAN'])].join('\n')
      },
    })
    return query(text, values, options)
  }
  return {
    async during(call: Call): Promise<Query[]> {
      const noted = heard = []
      await call()
      heard = []
      return noted
    },
  }
}

const slow = 10

async function explainSlow(queries: Query[]) {
  const medians = (await sideBySide(...queries.map(({ run }) => run))).map(times => share(times, 0.5))
  console.log(`\nIts queries take ${medians.join(', ')} ms.`)
  for (const [index, query] of queries.entries()) {
    if ((medians[index] ?? 0) >= slow) console.log(`\n${medians[index]} ms: ${await query.explain()}`)
  }
}

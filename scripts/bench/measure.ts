/*
 * Times the app's GET requests inside this process, against the database in a data folder, and
 * tells how much of each time goes to queries. The readers share one opened app and are measured
 * one after another. For each path, a wrapper around the database client records the queries of
 * one request. Whole requests then take turns with replays of just those queries, and percentiles
 * of both fill the printed table. If paths are given, slow queries are also printed with their
 * plans.
 */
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
const slowQueryMs = 10

type Call = () => Promise<unknown>

/** Measures the read requests of each reader, or only those with the given paths, and prints the results. */
export async function measureReadRequests(folder: string, usernames: string[], onlyPaths: string[]) {
  const benchmark = await openApp(folder)
  for (const username of usernames) await measureReader(benchmark, username, onlyPaths)
  console.log(`\nResident memory: ${Math.round(process.memoryUsage.rss() / 1024 ** 2)} MB`)
}

async function measureReader({ db, app, queriesDuring }: Benchmark, username: string, onlyPaths: string[]) {
  const measuresAllPaths = onlyPaths.length === 0
  const headers = { 'X-Ruvo': '1', Authorization: `Bearer ${await signIn(db, username)}` }
  // Names start with the method, while the given paths come without it, so it is cut off before
  // comparing.
  const requests = Object.entries(await benchmarkRequests(db, username))
    .filter(([name]) => measuresAllPaths || onlyPaths.includes(name.replace('GET ', '')))
  const table: Record<string, object> = {}
  for (const [name, path] of requests) {
    const sendRequest = async () => app.request(`/api${path}`, { headers })
    // This request checks the status and runs before the recording, so that queries needed only
    // once don't end up in the measurement.
    const { status } = await sendRequest()
    if (status !== 200) console.log(`${name} returned status ${status}.`)
    // Reads the body to its end, so that the time covers the whole response and not only its
    // headers.
    const loadBody = async () => (await sendRequest()).arrayBuffer()
    const queries = await queriesDuring(loadBody)
    table[name] = await measureRequest(loadBody, queries)
    if (!measuresAllPaths) await explainSlowQueries(name, queries)
  }
  const { books } = await firstRow<{ books: number }>(db, sql`
    select count(*)::int as books from user_books join users on users.id = user_id where username = ${username}`) ?? {}
  console.log(`\nA reader with ${books} books, in milliseconds`)
  console.table(table)
  if (measuresAllPaths) printUnmeasuredPaths(requests.map(([name]) => name))
}

type Benchmark = Awaited<ReturnType<typeof openApp>>

/** Opens the app on a data folder, without a catalogue, emails and rate limits, and records its queries. */
async function openApp(folder: string) {
  const database = await openDatabase({ folder: join(folder, 'db') })
  const { db } = database
  const config = readConfig({ CATALOGUE_URL: '', RATE_LIMITS: 'calls:10000000,peopleSearch:10000000,publicCase:10000000' })
  const app = makeApp({ db, config, mail: { send: async () => {} }, eventStreams: await openEventStreams(database) })
  return { db, app, queriesDuring: recordQueries(db) }
}

async function signIn(db: Db, username: string): Promise<string> {
  const token = newToken()
  const user = await firstRow<{ id: string }>(db, sql`select id from users where username = ${username}`)
  // The table gets just the hash, while the token itself goes back to the caller for the request
  // header.
  await db.insert(sessions).values({ userId: user?.id ?? '', tokenHash: hashToken(token), label: 'Bench' })
  return token
}

function printUnmeasuredPaths(measuredNames: string[]) {
  const unmeasured = routes.filter(({ method, path }) => method === 'GET' && !measuredNames.includes(`GET ${path}`))
  console.log(`Not measured: ${unmeasured.map(({ path }) => path).join(', ')}`)
}

/** Returns one row of the table: the time of the whole request, of its queries alone, and of everything else. */
async function measureRequest(loadBody: () => Promise<ArrayBuffer>, queries: RecordedQuery[]) {
  const { byteLength } = await loadBody()
  // Replays the queries one by one with their recorded values, even if the request ran some of
  // them at the same time. Their sum can therefore exceed the time of the request.
  const runQueries = async () => { for (const query of queries) await query.run() }
  const [requestTimes, queryTimes] = await measureAlternately(loadBody, runQueries)
  const requestMedian = percentile(requestTimes, 50)
  const queryMedian = percentile(queryTimes, 50)
  return {
    kB: +(byteLength / 1000).toFixed(1),
    median: requestMedian,
    '99 %': percentile(requestTimes, 99),
    'in queries': queryMedian,
    'in other code': +(requestMedian - queryMedian).toFixed(1),
  }
}

/** Measures calls alternately, so that other load on the machine affects all of them equally. */
async function measureAlternately(...calls: Call[]): Promise<number[][]> {
  const times: number[][] = calls.map(() => [])
  for (let round = 0; round < rounds; round++) {
    for (const [index, call] of calls.entries()) {
      const startedAt = performance.now()
      await call()
      times[index]?.push(performance.now() - startedAt)
    }
  }
  return times
}

/**
 * Picks the value at a rank, without interpolating. With 40 times, the median is at index 20 of
 * the sorted copy, and 99 % is at floor(39.6) = 39, which is the slowest time. The minimum keeps
 * 100 % inside the array, and an empty list gives 0.
 */
function percentile(times: number[] = [], percent: number): number {
  const sorted = times.toSorted((a, b) => a - b)
  const index = Math.min(sorted.length - 1, Math.floor(sorted.length * percent / 100))
  return +(sorted[index] ?? 0).toFixed(1)
}

interface RecordedQuery {
  run: () => Promise<unknown>
  explain: () => Promise<string>
}

/** Records all queries. Returns a function that returns those of a request, so that they can be measured alone. */
function recordQueries(db: Db) {
  const client = (db as unknown as { $client: PGlite }).$client
  // Replays and plans go through this bound original, so they don't add to the recording.
  const originalQuery = client.query.bind(client)
  let recordedQueries: RecordedQuery[] = []
  client.query = (text, values, options) => {
    recordedQueries.push({
      run: () => originalQuery(text, values, options),
      explain: async () => {
        const plan = await originalQuery<{ 'QUERY PLAN': string }>(`explain (analyze, buffers) ${text}`, values)
        return [text, ...plan.rows.map(row => row['QUERY PLAN'])].join('\n')
      },
    })
    return originalQuery(text, values, options)
  }
  return async (call: Call): Promise<RecordedQuery[]> => {
    recordedQueries = []
    await call()
    // A copy, because later requests still add to the recording. Without it, the list would grow
    // while its queries are being replayed.
    return [...recordedQueries]
  }
}

async function explainSlowQueries(requestName: string, queries: RecordedQuery[]) {
  const times = await measureAlternately(...queries.map(({ run }) => run))
  const medians = times.map(queryTimes => percentile(queryTimes, 50))
  console.log(`\nThe queries of ${requestName} take ${medians.join(', ')} ms.`)
  for (const [index, query] of queries.entries()) {
    const median = medians[index] ?? 0
    // `explain analyze` runs the query once more, so the times in the plan can differ from the
    // median printed before it.
    if (median >= slowQueryMs) console.log(`\n${median} ms: ${await query.explain()}`)
  }
}

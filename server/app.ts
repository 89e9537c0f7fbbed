import { Hono, type Context } from 'hono'
import { routePath } from 'hono/route'
import { requestingReader } from './account/locale'
import { account } from './account/routes'
import { runInBackground } from './background'
import { badges } from './badges/routes'
import { bookcase } from './bookcase/routes'
import { books } from './books/routes'
import { challenges } from './challenges/routes'
import { dataExceptionCode } from './db'
import { discover } from './discover/routes'
import { personalData } from './export/routes'
import { goals } from './goals/routes'
import { homePage } from './home/routes'
import { findReader, type Reader } from './http/access'
import { ApiError } from './http/errors'
import { clientAddress, cors, isSafeMethod, networkOf, enforceDenyList, csrfProtection } from './http/guards'
import { requireValidIds, parseInput, readJson } from './http/input'
import { enforceRateLimit } from './http/limits'
import { toResponse } from './http/response'
import { bySpecificity, megabyte, type Route } from './http/routes'
import { imports } from './imports/routes'
import { library } from './library/routes'
import { publishEvent } from './live'
import { live } from './live/routes'
import { describeError } from './log'
import { notices } from './notices/routes'
import { pictures } from './pictures/routes'
import { recaps } from './recaps/routes'
import type { Services } from './services'
import { settings } from './settings/routes'
import { social } from './social/routes'
import { stamps } from './stamps/routes'
import { stats } from './stats/routes'
import { streak } from './streak/routes'

/** All routes of the API. Add the routes of a new subject here. */
export const routes: Route[] = [
  account, settings, books, imports, library, bookcase, homePage, goals, streak, stamps, stats, recaps, challenges,
  badges, social, discover, notices, pictures, live, personalData,
]
  .flatMap(resource => resource.all)
  .sort(bySpecificity)

const csrfExemptPaths = routes.filter(route => route.csrfExempt).map(route => `/api${route.path}`)

/** Creates the API under `/api`. The server listens with it, and tests send requests to it directly. */
export function makeApp(services: Services): Hono {
  const app = new Hono().basePath('/api')
  app.use(enforceDenyList(services.config), cors(services.config), csrfProtection(csrfExemptPaths))
  for (const route of routes) app.on(route.method, route.path, http => handleRequest(services, route, http))
  app.all('*', () => { throw new ApiError('not_found') })
  app.onError((error, http) => {
    const apiError = toApiError(error, routeName(http))
    return http.json(apiError.body, apiError.status)
  })
  return app
}

async function handleRequest(services: Services, route: Route, http: Context): Promise<Response> {
  const address = networkOf(clientAddress(services.config, http))
  const reader = await identifyReader(services, route, http)
  await enforceLimitOfRoute(services, route, reader, address)

  const params = http.req.param() as Record<string, string>
  requireValidIds(params)
  const result = await requestingReader.run(reader, async () => route.handle({
    ...services,
    // The types of `open` routes allow null here.
    reader: reader as never,
    params,
    query: route.query && parseInput(route.query, http.req.query()),
    body: route.body && parseInput(route.body, await readJson(http.req.raw, route.bodyLimit ?? megabyte)),
    address,
    http,
  }))
  // The reader's other devices may show what has changed. If notifying them fails, the request has still succeeded.
  if (reader && !isSafeMethod(route.method)) {
    runInBackground(() => publishEvent(services.db, { kind: 'changed', to: [reader.id], by: reader.sessionId }))
  }
  return toResponse(http, result)
}

/** Returns null for guests. Open routes without a rate limit serve pictures and don't need the reader either. */
async function identifyReader({ db }: Services, { access, limit }: Route, http: Context): Promise<Reader | null> {
  if (access === 'open' && limit === 'none') return null
  const reader = await findReader(db, http)
  if (!reader && access === 'reader') throw new ApiError('unauthorized')
  return reader
}

/** Counts calls of most routes per session, but those with a separate limit per reader. Guests count by address. */
async function enforceLimitOfRoute(services: Services, { limit }: Route, reader: Reader | null, address: string) {
  if (limit === 'none') return
  if (limit) await enforceRateLimit(services, limit, reader?.id ?? address)
  else await enforceRateLimit(services, 'calls', reader?.sessionId ?? address)
}

/** The route's pattern for logs, such as `GET /k/:token`. The actual URL can contain secret tokens. */
const routeName = (http: Context) => `${http.req.method} ${routePath(http).replace('/api', '')}`

function toApiError(error: unknown, route: string): ApiError {
  if (error instanceof ApiError) return error
  const exceptionCode = dataExceptionCode(error)
  if (exceptionCode) {
    // Don't log the database's message, which contains the value.
    console.warn(`${route}: PostgreSQL refused a value (error ${exceptionCode}).`)
    return new ApiError('invalid_body')
  }
  console.error(`${route}: ${describeError(error)}`)
  return new ApiError('internal')
}

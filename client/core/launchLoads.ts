let launching = true
const inFlight = new Map<string, Promise<unknown>>()

/** Loads share their requests until the launch has come to an end, whichever. */
export function trackLaunch(launch: Promise<unknown>) {
  const end = () => { launching = false }
  launch.then(end, end)
}

/** What was asked for one reader must not be shared with the next, nor what was asked before some news came. */
export const forgetLaunchLoads = () => inFlight.clear()

/** While the app launches, its preloading and the first page ask for the same things: they share one request. */
export function dedupeDuringLaunch<Result>(key: string, load: () => Promise<Result>): Promise<Result> {
  if (!launching) return load()

  const shared = inFlight.get(key)
  if (shared) return shared as Promise<Result>

  const loading = load()
  const forget = () => { if (inFlight.get(key) === loading) inFlight.delete(key) }
  inFlight.set(key, loading)
  loading.then(forget, forget)
  return loading
}

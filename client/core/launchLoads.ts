let isLaunching = true
const pendingLoads = new Map<string, Promise<unknown>>()

/** Loads share their requests until the launch has come to an end, whichever. */
export function trackLaunch(launch: Promise<unknown>) {
  const end = () => { isLaunching = false }
  launch.then(end, end)
}

/** What was asked for one reader must not be shared with the next, nor what was asked before some news came. */
export const forgetLaunchLoads = () => pendingLoads.clear()

/** While the app launches, its preloading and the first page ask for the same things: they share one request. */
export function dedupeDuringLaunch<Result>(key: string, load: () => Promise<Result>): Promise<Result> {
  if (!isLaunching) return load()

  const pendingLoad = pendingLoads.get(key)
  if (pendingLoad) return pendingLoad as Promise<Result>

  const loading = load()
  const removePending = () => { if (pendingLoads.get(key) === loading) pendingLoads.delete(key) }
  pendingLoads.set(key, loading)
  loading.then(removePending, removePending)
  return loading
}

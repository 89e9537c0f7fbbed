let isLaunching = true
const pendingLoads = new Map<string, Promise<unknown>>()

/** Loads share their requests until the launch has succeeded or failed. */
export function trackLaunch(launch: Promise<unknown>) {
  const end = () => { isLaunching = false }
  launch.then(end, end)
}

/** Stops sharing pending loads, because the reader has changed or newer data is available. */
export const stopSharingPendingLoads = () => pendingLoads.clear()

/** Shares one request between the preloading and the first page, which load the same data during the launch. */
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

import { computed, getCurrentScope, ref, shallowRef, type EffectScope, type Ref } from 'vue'
import { isNetworkError, serverResponded } from '@/core/api'
import { ignoreApiError, logUnexpectedError } from '@/core/logErrors'
import { optimisticRecord, type OptimisticRecord } from '@/core/optimisticRecord'
import { autoRefetchOnPage } from './autoRefetch'
import { readerChanged } from './events'

interface RecordOptions<Data> {
  /** Replaces `load` for automatic refetches. */
  refresh?: () => unknown
  /** Stands in for the record until it has loaded, and holds changes made before that. */
  defaults?: Ref<Data>
}

/**
 * A server record for a store or page, which handles overlapping loads and changes. `load` and `change` reject on
 * failure, so callers handle errors, mostly with `.catch(ui.apiError)`. The record is cleared when the reader changes.
 * On a page, it is refetched automatically after its first load.
 */
export function serverRecord<Data extends object>(
  request: () => Promise<Data>, { refresh, defaults = shallowRef({} as Data) }: RecordOptions<Data> = {},
) {
  const page = getCurrentScope()
  const value = shallowRef<Data | null>(null)
  const failed = ref(false)
  const pendingLoads = ref(0)
  const loading = computed(() => pendingLoads.value > 0)
  const initialDefaults = defaults.value
  let wasRequested = false
  let clearCount = 0
  let record = createRecord(value, defaults, createClearCheck())

  /** Returns a function that says whether the record has been cleared since. */
  function createClearCheck() {
    const countBefore = clearCount
    return function wasCleared() { return clearCount !== countBefore }
  }

  /** Clears the record and ignores pending loads. */
  function clear() {
    value.value = null
    defaults.value = initialDefaults
    failed.value = false
    pendingLoads.value = 0
    clearCount++
    record = createRecord(value, defaults, createClearCheck())
  }
  readerChanged.on(clear)
  const refetch = refresh ?? load
  autoRefetchOnPage(() => wasRequested && refetch())

  async function load(): Promise<Data> {
    const wasCleared = createClearCheck()
    wasRequested = true
    failed.value = false
    pendingLoads.value++
    try {
      const loaded = await record.load(request)
      if (!wasCleared()) failed.value = false // An earlier load may have failed meanwhile.
      return loaded
    } catch (error) {
      if (!wasCleared()) failed.value = true
      if (isClosed(page)) return await logAndNeverSettle(error)
      throw error
    } finally {
      if (!wasCleared()) pendingLoads.value--
    }
  }

  const change: OptimisticRecord<Data>['change'] = (fields, send) =>
    reloadIfResponseLost(record.change(fields, send), load)
  /** Marks pending loads as stale after another kind of change, so that they are repeated. */
  const invalidate = () => record.invalidate()

  return { value, failed, loading, load, change, invalidate, clear }
}

/** Creates a record that can write only until it is cleared, so that its pending loads are ignored after that. */
function createRecord<Data extends object>(value: Ref<Data | null>, defaults: Ref<Data>, wasCleared: () => boolean) {
  const writableUntilCleared = <Value>(target: Ref<Value>) => ({
    get value() { return target.value },
    set value(newValue) { if (!wasCleared()) target.value = newValue },
  })
  return optimisticRecord<Data>(writableUntilCleared(value), writableUntilCleared(defaults))
}

/**
 * Records of one kind, cached by key, such as a year. A cached record is loaded again only if it is stale or `force` is
 * set. On a page, the record that was loaded last is refetched automatically.
 */
export function serverRecords<Key extends string | number, Data extends object>(request: (key: Key) => Promise<Data>) {
  const page = getCurrentScope()
  const values = shallowRef<Partial<Record<Key, Data>>>({})
  const failed = shallowRef<Partial<Record<Key, boolean>>>({})
  const records = new Map<Key, OptimisticRecord<Data>>()
  /** Records that stay visible, but are requested again by the next load. */
  const staleKeys = new Set<Key>()
  let latestKey: Key | undefined

  function recordOf(key: Key): OptimisticRecord<Data> {
    const existing = records.get(key)
    if (existing) return existing

    const record: OptimisticRecord<Data> = optimisticRecord<Data>({
      get value() { return values.value[key] ?? null },
      set value(loaded) {
        if (records.get(key) === record) values.value = { ...values.value, [key]: loaded }
      },
    })
    records.set(key, record)
    return record
  }

  function clear() {
    values.value = {}
    failed.value = {}
    records.clear()
    staleKeys.clear()
  }
  readerChanged.on(clear)
  autoRefetchOnPage(() => latestKey !== undefined && refetch(latestKey))

  /** Removes a record that no longer exists for the reader. */
  function forget(key: Key) {
    records.delete(key)
    staleKeys.delete(key)
    values.value = { ...values.value, [key]: undefined }
  }

  function markFailed(key: Key, isFailed: boolean) {
    if (!!failed.value[key] !== isFailed) failed.value = { ...failed.value, [key]: isFailed }
  }

  async function load(key: Key, force = false): Promise<Data> {
    latestKey = key
    const cached = values.value[key]
    const mustLoad = force || staleKeys.has(key)
    if (cached && !mustLoad) return cached
    const record = recordOf(key)
    const wasCleared = () => records.get(key) !== record
    markFailed(key, false)
    try {
      const loaded = await record.load(() => {
        staleKeys.delete(key)
        return request(key)
      })
      if (!wasCleared()) markFailed(key, false) // An earlier load may have failed meanwhile.
      return loaded
    } catch (error) {
      if (!wasCleared()) {
        staleKeys.add(key)
        markFailed(key, true)
      }
      if (isClosed(page)) return logAndNeverSettle(error)
      throw error
    }
  }

  function refetch(key: Key): Promise<Data> {
    return load(key, true)
  }

  const change = <Result extends Partial<Data> | void>(
    key: Key, fields: Partial<Data>, send: () => Promise<Result>,
  ) => reloadIfResponseLost(recordOf(key).change(fields, send), () => refetch(key))

  /** Marks all records as stale. They stay visible until the next load. */
  function invalidate() {
    for (const [key, record] of records) {
      staleKeys.add(key)
      record.invalidate()
    }
  }

  return { values, failed, load, refetch, change, invalidate, forget, clear }
}

/** If the response to a change got lost, reloads the record as soon as the server responds to any request. */
function reloadIfResponseLost<Result>(change: Promise<Result>, load: () => Promise<unknown>): Promise<Result> {
  return change.catch(error => {
    if (isNetworkError(error)) {
      const { off } = serverResponded.on(() => {
        off()
        load().catch(ignoreApiError)
      })
    }
    throw error
  })
}

const isClosed = (page: EffectScope | undefined) => page?.active === false

/** Logs an error that occurs after the reader has left the page. The promise never settles, so no caller shows it. */
function logAndNeverSettle(error: unknown): Promise<never> {
  logUnexpectedError(error)
  return new Promise(() => {})
}

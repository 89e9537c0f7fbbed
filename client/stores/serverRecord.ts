import { computed, getCurrentScope, ref, shallowRef, type EffectScope, type Ref } from 'vue'
import { isNetworkError, serverResponded } from '@/core/api'
import { ignoreApiError, logUnexpectedError } from '@/core/faults'
import { optimisticRecord, type OptimisticRecord } from '@/core/optimisticRecord'
import { autoRefetchOnPage } from './autoRefetch'
import { readerChanged } from './events'

interface RecordOptions<Data> {
  /** Keeps the record fresh where there is more to do than to load. */
  refresh?: () => unknown
  /** Stands in for the record until the server has told it, with what the reader changes meanwhile. */
  defaults?: Ref<Data>
}

/**
 * One record that the server knows, kept right by itself, in a store or on a page. `load` and `change` reject: whoever
 * calls says what happens then, mostly `.catch(ui.apiError)`. It is empty as soon as the reader changes. On a page, it
 * is kept fresh from its first load on.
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
  let current = createRecord()

  /** What is still on its way to a record that was forgotten never reaches the next one. */
  function createRecord() {
    const whileCurrent = <Value>(target: Ref<Value>) => ({
      get value() { return target.value },
      set value(next) { if (current === record) target.value = next },
    })
    const record: OptimisticRecord<Data> = optimisticRecord<Data>(whileCurrent(value), whileCurrent(defaults))
    return record
  }

  /** Forgets the record, with all that is still on its way to it. */
  function clear() {
    value.value = null
    defaults.value = initialDefaults
    failed.value = false
    pendingLoads.value = 0
    current = createRecord()
  }
  readerChanged.on(clear)
  autoRefetchOnPage(() => wasRequested && (refresh ?? load)())

  async function load(): Promise<Data> {
    const record = current
    wasRequested = true
    failed.value = false
    pendingLoads.value++
    try {
      const loaded = await record.load(request)
      if (record === current) failed.value = false
      return loaded
    } catch (error) {
      if (record === current) failed.value = true
      return await rejectWhileOnPage(page, error)
    } finally {
      if (record === current) pendingLoads.value--
    }
  }

  const change: OptimisticRecord<Data>['change'] = (fields, send) => reloadIfResponseLost(current.change(fields, send), load)
  /** The record has changed in another way: answers on their way are asked for anew. */
  const invalidate = () => current.invalidate()

  return { value, failed, loading, load, change, invalidate, clear }
}

/**
 * Records of one kind, each under its key, such as a year. One that is known isn't asked for again unless forced. On a
 * page, the one asked for last is kept fresh.
 */
export function serverRecords<Key extends string | number, Data extends object>(request: (key: Key) => Promise<Data>) {
  const page = getCurrentScope()
  const values = shallowRef<Partial<Record<Key, Data>>>({})
  const failed = shallowRef<Partial<Record<Key, boolean>>>({})
  const records = new Map<Key, OptimisticRecord<Data>>()
  /** Those that stay on show, but are asked for again by the next load. */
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
  autoRefetchOnPage(() => latestKey !== undefined && load(latestKey, true))

  /** The record is no longer there for the reader. */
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
    if (cached && !force && !staleKeys.has(key)) return cached
    const record = recordOf(key)
    markFailed(key, false)
    try {
      const loaded = await record.load(() => {
        staleKeys.delete(key)
        return request(key)
      })
      if (records.get(key) === record) markFailed(key, false)
      return loaded
    } catch (error) {
      if (records.get(key) === record) {
        staleKeys.add(key)
        markFailed(key, true)
      }
      return rejectWhileOnPage(page, error)
    }
  }

  const change = <Result extends Partial<Data> | void>(
    key: Key, fields: Partial<Data>, send: () => Promise<Result>,
  ) => reloadIfResponseLost(recordOf(key).change(fields, send), () => load(key, true))

  /** Something that the records tell of has changed: they stay on show until the next load, which asks again. */
  function invalidate() {
    for (const [key, record] of records) {
      staleKeys.add(key)
      record.invalidate()
    }
  }

  return { values, failed, load, change, invalidate, forget, clear }
}

/** When the answer to a change got lost, the server tells what came of it as soon as it can be reached again. */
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

/** Nobody waits any more for what a page wanted to show that has gone; a fault of ours is reported all the same. */
function rejectWhileOnPage(page: EffectScope | undefined, error: unknown): Promise<never> {
  if (page?.active !== false) return Promise.reject(error)
  logUnexpectedError(error)
  return new Promise(() => {})
}

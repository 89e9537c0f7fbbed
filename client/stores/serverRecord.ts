import { computed, getCurrentScope, ref, shallowRef, type EffectScope, type Ref } from 'vue'
import { isNetworkError, serverResponded } from '@/core/api'
import { ignoreApiError, logUnexpectedError } from '@/core/faults'
import { optimisticRecord, type OptimisticRecord } from '@/core/optimisticRecord'
import { autoRefetchOnPage } from './autoRefetch'
import { readerChanged } from './events'

interface RecordOptions<Told> {
  /** Keeps the record fresh where there is more to do than to load. */
  refresh?: () => unknown
  /** Stands in for the record until the server has told it, with what the reader changes meanwhile. */
  assumed?: Ref<Told>
}

/**
 * One record that the server knows, kept right by itself, in a store or on a page. `load` and `change` reject: whoever
 * calls says what happens then, mostly `.catch(ui.apiError)`. It is empty as soon as the reader changes. On a page, it
 * is kept fresh from its first load on.
 */
export function serverRecord<Told extends object>(
  request: () => Promise<Told>, { refresh, assumed = shallowRef({} as Told) }: RecordOptions<Told> = {},
) {
  const page = getCurrentScope()
  const value = shallowRef<Told | null>(null)
  const failed = ref(false)
  const loads = ref(0)
  const loading = computed(() => loads.value > 0)
  const atFirst = assumed.value
  let isWanted = false
  let held = hold()

  /** What is still on its way to a record that was forgotten never reaches the next one. */
  function hold() {
    const whileHeld = <Value>(target: Ref<Value>) => ({
      get value() { return target.value },
      set value(next) { if (held === record) target.value = next },
    })
    const record: OptimisticRecord<Told> = optimisticRecord<Told>(whileHeld(value), whileHeld(assumed))
    return record
  }

  /** Forgets the record, with all that is still on its way to it. */
  function clear() {
    value.value = null
    assumed.value = atFirst
    failed.value = false
    loads.value = 0
    held = hold()
  }
  readerChanged.on(clear)
  autoRefetchOnPage(() => isWanted && (refresh ?? load)())

  async function load(): Promise<Told> {
    const asked = held
    isWanted = true
    failed.value = false
    loads.value++
    try {
      const told = await asked.load(request)
      if (asked === held) failed.value = false
      return told
    } catch (error) {
      if (asked === held) failed.value = true
      return await toldToNobody(page, error)
    } finally {
      if (asked === held) loads.value--
    }
  }

  const change: OptimisticRecord<Told>['change'] = (fields, send) => orLoad(held.change(fields, send), load)
  /** The record has changed in another way: answers on their way are asked for anew. */
  const invalidate = () => held.invalidate()

  return { value, failed, loading, load, change, invalidate, clear }
}

/**
 * Records of one kind, each under its key, such as a year. One that is known isn't asked for again unless forced. On a
 * page, the one asked for last is kept fresh.
 */
export function serverRecords<Key extends string | number, Told extends object>(request: (key: Key) => Promise<Told>) {
  const page = getCurrentScope()
  const values = shallowRef<Partial<Record<Key, Told>>>({})
  const failed = shallowRef<Partial<Record<Key, boolean>>>({})
  const held = new Map<Key, OptimisticRecord<Told>>()
  /** Those that stay on show, but are asked for again by the next load. */
  const old = new Set<Key>()
  let latest: Key | undefined

  function recordOf(key: Key): OptimisticRecord<Told> {
    const known = held.get(key)
    if (known) return known

    const record: OptimisticRecord<Told> = optimisticRecord<Told>({
      get value() { return values.value[key] ?? null },
      set value(told) {
        if (held.get(key) === record) values.value = { ...values.value, [key]: told }
      },
    })
    held.set(key, record)
    return record
  }

  function clear() {
    values.value = {}
    failed.value = {}
    held.clear()
    old.clear()
  }
  readerChanged.on(clear)
  autoRefetchOnPage(() => latest !== undefined && load(latest, true))

  /** The record is no longer there for the reader. */
  function forget(key: Key) {
    held.delete(key)
    old.delete(key)
    values.value = { ...values.value, [key]: undefined }
  }

  function markFailed(key: Key, isFailed: boolean) {
    if (!!failed.value[key] !== isFailed) failed.value = { ...failed.value, [key]: isFailed }
  }

  async function load(key: Key, force = false): Promise<Told> {
    latest = key
    const known = values.value[key]
    if (known && !force && !old.has(key)) return known
    const record = recordOf(key)
    markFailed(key, false)
    try {
      const told = await record.load(() => {
        old.delete(key)
        return request(key)
      })
      if (held.get(key) === record) markFailed(key, false)
      return told
    } catch (error) {
      if (held.get(key) === record) {
        old.add(key)
        markFailed(key, true)
      }
      return toldToNobody(page, error)
    }
  }

  const change = <Answer extends Partial<Told> | void>(
    key: Key, fields: Partial<Told>, send: () => Promise<Answer>,
  ) => orLoad(recordOf(key).change(fields, send), () => load(key, true))

  /** Something that the records tell of has changed: they stay on show until the next load, which asks again. */
  function invalidate() {
    for (const [key, record] of held) {
      old.add(key)
      record.invalidate()
    }
  }

  return { values, failed, load, change, invalidate, forget, clear }
}

/** When the answer to a change got lost, the server tells what came of it as soon as it can be reached again. */
function orLoad<Answer>(change: Promise<Answer>, load: () => Promise<unknown>): Promise<Answer> {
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
function toldToNobody(page: EffectScope | undefined, error: unknown): Promise<never> {
  if (page?.active !== false) return Promise.reject(error)
  logUnexpectedError(error)
  return new Promise(() => {})
}

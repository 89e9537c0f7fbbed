import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { Calls } from '@contract/calls'
import type { BingoTemplate, ChallengeKind } from '@contract/keys'
import type { Id } from '@contract/records'
import { call } from '@/core/call'
import { dayKey } from '@/utils/dates/days'
import { booksChanged, readerChanged } from './events'
import { serverRecord } from './serverRecord'
import { useUiStore } from './ui'
import { withIdempotencyKey } from './withIdempotencyKey'

/** The reader's challenges. Its functions show errors themselves and never reject. */
export const useChallengesStore = defineStore('challenges', () => {
  const ui = useUiStore()
  const overview = serverRecord(() => call('GET /challenges', { query: { today: dayKey() } }))
  booksChanged.on(overview.invalidate)
  /** The challenge that is being started, such as `abc` or `bingo:season`. */
  const starting = ref<string | null>(null)
  readerChanged.on(() => { starting.value = null })

  const load = () => overview.load().then(() => {}, ui.apiError)
  /** Refetches in the background, so it doesn't show a toast on failure. */
  const refresh = () => overview.load().then(() => {}, ui.reportErrorQuietly)

  const createChallenge = withIdempotencyKey((id, body: Omit<Calls['POST /challenges']['body'], 'id'>) =>
    call('POST /challenges', { body: { id, ...body } }))

  /** Returns the id of the new challenge, or null on failure. */
  async function start(kind: ChallengeKind, template?: BingoTemplate): Promise<Id | null> {
    starting.value = template ? `${kind}:${template}` : kind
    const today = dayKey()
    const body = { kind, year: Number(today.slice(0, 4)), today, config: template ? { template } : {} }
    try {
      const { id } = await createChallenge(body)
      void load()
      return id
    } catch (error) {
      ui.apiError(error)
      return null
    } finally {
      starting.value = null
    }
  }

  return { overview: overview.value, failed: overview.failed, starting, load, refresh, start }
})

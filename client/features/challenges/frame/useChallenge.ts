import { computed, ref, toValue, watch, type MaybeRefOrGetter, type Ref } from 'vue'
import type { Challenge, Id } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { booksChanged } from '@/stores/events'
import { serverRecords } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'
import { retryOnce } from '@/stores/withIdempotencyKey'
import { dayKey } from '@/utils/dates/days'

/** A challenge with its operations, which report errors themselves and never reject. */
export interface ChallengeHandle {
  /** The challenge on the screen. It stays until another one has loaded. */
  detail: Readonly<Ref<Challenge | null>>
  failed: Readonly<Ref<boolean>>
  load: () => Promise<void>
  /** Puts a book into a slot. If the id is null, Ruvo fills the slot automatically. Returns whether it was saved. */
  setSlot: (key: string, userBookId: Id | null) => Promise<boolean>
  /** Changes the settings of the challenge. Returns whether they were saved. */
  patch: (settings: { skipArticles: boolean }) => Promise<boolean>
}

/** Loads a challenge whose id may change. Each response is stored under the id that was requested. */
export function useChallenge(id: MaybeRefOrGetter<Id>): ChallengeHandle {
  const ui = useUiStore()
  const challenges = serverRecords((id: Id) =>
    call('GET /challenges/:id', { params: { id }, query: { today: dayKey() } }))
  booksChanged.on(challenges.invalidate)

  const currentId = computed(() => toValue(id))
  const shownChallenge = useCurrentOrPreviousChallenge(challenges.values, currentId)
  const failed = computed(() => !!challenges.failed.value[currentId.value])

  async function load() {
    const requestedId = currentId.value
    try {
      await challenges.refetch(requestedId)
    } catch (error) {
      const isStillWanted = requestedId === currentId.value
      if (isStillWanted) ui.apiError(error)
      else ignoreApiError(error)
    }
  }

  /** Sends a change, and updates the challenge only with the response, since the server places the books. */
  async function save(sendChange: (id: Id) => Promise<Challenge>): Promise<boolean> {
    const challengeId = shownChallenge.value?.id
    if (!challengeId) return false
    const noOptimisticUpdate = {}
    try {
      await challenges.change(challengeId, noOptimisticUpdate, () => retryOnce(() => sendChange(challengeId)))
      return true
    } catch (error) {
      ui.apiError(error)
      return false
    }
  }

  const setSlot: ChallengeHandle['setSlot'] = (key, userBookId) => save(id =>
    call('PUT /challenges/:id/slots/:key', { params: { id, key }, body: { userBookId, today: dayKey() } }))

  const patch: ChallengeHandle['patch'] = settings => save(id =>
    call('PATCH /challenges/:id', { params: { id }, body: { ...settings, today: dayKey() } }))

  return { detail: shownChallenge, failed, load, setSlot, patch }
}

/** Returns the current challenge, or the previous one until the current one has loaded. */
function useCurrentOrPreviousChallenge(
  challenges: Readonly<Ref<Partial<Record<Id, Challenge>>>>, currentId: Readonly<Ref<Id>>,
) {
  const hasLoaded = computed(() => !!challenges.value[currentId.value])
  const shownId = ref<Id>('')
  watch([currentId, hasLoaded], () => {
    if (hasLoaded.value) shownId.value = currentId.value
  }, { flush: 'sync' })
  return computed(() => challenges.value[shownId.value] ?? null)
}

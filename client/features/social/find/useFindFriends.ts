import { computed, shallowReactive, watch } from 'vue'
import type { Relation } from '@contract/keys'
import type { FindFriends, Person, PersonMatch } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/faults'
import { useLiveStream } from '@/core/liveStream'
import { optimisticRemoval } from '@/stores/optimisticRemoval'
import { serverRecord } from '@/stores/serverRecord'
import { useSocialStore } from '@/stores/social'
import { useUiStore } from '@/stores/ui'
import { useLoadErrorHandler } from '../useLoadErrorHandler'

/** Person found by name or among the contacts. */
export type FoundReader = PersonMatch | FindFriends['contacts'][number]

/** Friend requests, suggested people, and the actions for them. */
export function useFindFriends() {
  const social = useSocialStore()
  const ui = useUiStore()

  const told = serverRecord(() => call('GET /social/find'))
  const loadFailed = useLoadErrorHandler(told.value)
  const answered = optimisticRemoval(told.invalidate)
  watch(told.value, answered.clearConfirmed, { flush: 'sync' })
  const requests = computed(() => told.value.value?.requests.filter(({ person }) => !answered.has(person.id)))

  const load = () => told.load().catch(loadFailed)
  void load()
  useLiveStream({ update: () => { told.load().catch(ignoreApiError) } })

  /** Relations that changed after the people were found. */
  const changed = shallowReactive(new Map<FoundReader, Relation>())
  const relationOf = (found: FoundReader) => changed.get(found) ?? found.relation

  /** Sends or accepts a friend request. */
  async function add(found: FoundReader) {
    changed.set(found, 'requestSent')
    const relation = await social.requestFriend(found.person.id)
    if (relation) changed.set(found, relation)
    else changed.delete(found)
    told.invalidate()
  }

  async function answer({ id }: Person, accept: boolean) {
    try {
      await answered.hideAndSend(id, () => accept ? social.acceptFriend(id) : social.removeFriend(id))
      ui.toast(accept ? 'social.g2.accepted' : 'social.g2.declined', 'info')
    } catch (error) {
      social.error(error)
    }
  }

  return { found: told.value, failed: told.failed, requests, load, relationOf, add, answer }
}

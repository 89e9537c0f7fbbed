import { computed, shallowReactive, watch } from 'vue'
import type { Relation } from '@contract/keys'
import type { FindFriends, Person, PersonMatch } from '@contract/records'
import { call } from '@/core/call'
import { useLiveStream } from '@/core/liveStream'
import { ignoreApiError } from '@/core/logErrors'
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

  const foundRecord = serverRecord(() => call('GET /social/find'))
  const loadFailed = useLoadErrorHandler(foundRecord.value)
  const answered = optimisticRemoval(foundRecord.invalidate)
  watch(foundRecord.value, answered.clearConfirmed, { flush: 'sync' })
  const requests = computed(() => foundRecord.value.value?.requests.filter(({ person }) => !answered.has(person.id)))

  const load = () => foundRecord.load().catch(loadFailed)
  void load()
  useLiveStream({ update: () => { foundRecord.load().catch(ignoreApiError) } })

  /** Relations that changed after the people were found. */
  const changed = shallowReactive(new Map<FoundReader, Relation>())
  const relationOf = (found: FoundReader) => changed.get(found) ?? found.relation

  /** Sends or accepts a friend request. */
  async function add(found: FoundReader) {
    changed.set(found, 'requestSent')
    const relation = await social.requestFriend(found.person.id)
    if (relation) changed.set(found, relation)
    else changed.delete(found)
    foundRecord.invalidate()
  }

  async function answer({ id }: Person, accept: boolean) {
    try {
      await answered.hideAndSend(id, () => accept ? social.acceptFriend(id) : social.removeFriend(id))
      ui.toast(accept ? 'social.g2.accepted' : 'social.g2.declined', 'info')
    } catch (error) {
      social.error(error)
    }
  }

  return { found: foundRecord.value, failed: foundRecord.failed, requests, load, relationOf, add, answer }
}

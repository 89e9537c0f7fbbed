/*
 * Loads friend requests and contacts into one server record and offers the actions that answer or
 * send requests. Loading starts as soon as the composable is called, and live updates load the
 * record again. The two kinds of action keep separate local state: answered requests are filtered
 * out of the loaded list, while changed relations override the ones that came with a person. Both
 * receive the record's invalidate function.
 */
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

  const record = serverRecord(() => call('GET /social/find'))
  const findData = record.value
  const handleLoadError = useLoadErrorHandler(findData)
  const answeredRequests = optimisticRemoval(record.invalidate)
  // The sync flush runs this inside the assignment of new data, so nothing reads the new record
  // together with outdated removals.
  watch(findData, answeredRequests.clearConfirmed, { flush: 'sync' })
  // Stays undefined until there is data, which callers can tell apart from an empty list.
  const requests = computed(() => findData.value?.requests.filter(({ person }) => !answeredRequests.has(person.id)))

  const load = () => record.load().catch(handleLoadError)
  void load()
  useLiveStream({ update: () => { record.load().catch(ignoreApiError) } })

  const { acceptFriend: acceptRequest, removeFriend: declineRequest } = social
  async function answerRequest({ id }: Person, accept: boolean) {
    try {
      // A rejected call skips the toast and is reported in the catch block.
      await answeredRequests.hideAndSend(id, () => accept ? acceptRequest(id) : declineRequest(id))
      ui.toast(accept ? 'social.g2.accepted' : 'social.g2.declined', 'info')
    } catch (error) {
      social.error(error)
    }
  }

  return { findData, failed: record.failed, requests, load, answerRequest, ...useRelations(record.invalidate) }
}

function useRelations(invalidateFindData: () => void) {
  const social = useSocialStore()
  /** Relations that changed after the people were found. */
  const changedRelations = shallowReactive(new Map<FoundReader, Relation>())
  // The map is keyed by object, not by person id, so people from a later load show the relation
  // the server sent.
  const relationOf = (foundReader: FoundReader) => changedRelations.get(foundReader) ?? foundReader.relation

  /** Sends or accepts a friend request. */
  async function befriend(foundReader: FoundReader) {
    // Shown at once. The store's result then replaces it, or the entry is dropped and the found
    // relation shows again.
    changedRelations.set(foundReader, 'requestSent')
    const newRelation = await social.requestFriend(foundReader.person.id)
    if (newRelation) changedRelations.set(foundReader, newRelation)
    else changedRelations.delete(foundReader)
    invalidateFindData()
  }

  return { relationOf, befriend }
}

import { ref } from 'vue'
import { useRouter } from 'vue-router'
import type { Relation } from '@contract/keys'
import { isNotFound } from '@/core/api'
import { call } from '@/core/call'
import { useLiveStream } from '@/core/liveStream'
import { ignoreApiError } from '@/core/logErrors'
import { serverRecord } from '@/stores/serverRecord'
import { useSocialStore } from '@/stores/social'
import { useUiStore } from '@/stores/ui'
import { dayKey } from '@/utils/dates/days'
import { useLoadErrorHandler } from '../useLoadErrorHandler'
import { useSocialAction } from '../useSocialAction'

/** Profile of another reader, and the actions for it. */
export function usePerson(username: string) {
  const router = useRouter()
  const social = useSocialStore()
  const ui = useUiStore()
  const { record, missing, loadOrThrow, load } = useProfileRecord(username)
  const profile = record.value

  /** Sends or accepts a friend request. Returns null if that failed, which the store reports. */
  async function requestFriendship(): Promise<Relation | null> {
    const personId = profile.value?.person.id
    if (!personId) return null
    const noOptimisticChange = {}
    const changedFields = await record.change(noOptimisticChange, async () => {
      const relation = await social.requestFriend(personId)
      return relation ? { relation } : {}
    })
    return changedFields.relation ?? null
  }

  async function showNewRelation(relation: Relation | null) {
    // The person may have deleted their account. Strangers get no live event for that.
    if (!relation) return loadOrThrow().catch(ignoreApiError)
    const isFriend = relation === 'friend'
    ui.toast(isFriend ? 'social.g2.accepted' : 'social.g3.requestSent', 'info')
    if (isFriend) await load()
  }
  const befriend = useSocialAction(requestFriendship, showNewRelation)

  /** Ends the friendship or withdraws the request. */
  const unfriend = useSocialAction(async () => {
    if (profile.value) await social.removeFriend(profile.value.person.id)
  }, load)

  function leaveAfterBlocking() {
    missing.value = false // Don't show an error while the reader is leaving the page.
    ui.toast('social.g3.blocked', 'info', { name: profile.value?.person.displayName })
    void router.replace('/buddy')
  }

  return { profile, missing, failed: record.failed, load, befriend, unfriend, leaveAfterBlocking }
}

/** Loads a profile, and keeps it current while its page is open. */
function useProfileRecord(username: string) {
  const social = useSocialStore()
  const fetchProfile = () =>
    call('GET /social/users/:username', { params: { username }, query: { today: dayKey() } })
  const record = serverRecord(fetchProfile, { refresh: refreshProfile })
  /** Whether there is no such person, or they are hidden from the reader. */
  const missing = ref(false)

  async function loadOrThrow() {
    try {
      await record.load()
      missing.value = false
    } catch (error) {
      if (!isNotFound(error)) throw error
      missing.value = true
    }
  }
  const { value: profile } = record
  const handleLoadError = useLoadErrorHandler(profile)
  const load = () => loadOrThrow().catch(handleLoadError)
  void load()

  function refreshProfile() {
    const { idBeingBlocked } = social
    const isBeingBlocked = idBeingBlocked === profile.value?.person.id
    if (!isBeingBlocked) loadOrThrow().catch(ignoreApiError)
  }
  useLiveStream({ update: refreshProfile })

  return { record, missing, loadOrThrow, load }
}

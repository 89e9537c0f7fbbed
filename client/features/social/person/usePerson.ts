import { ref } from 'vue'
import { useRouter } from 'vue-router'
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

  const person = serverRecord(() =>
    call('GET /social/users/:username', { params: { username }, query: { today: dayKey() } }), { refresh: () => refresh() })
  /** No such person exists, or they are hidden from the reader. */
  const missing = ref(false)

  async function loadOrThrow() {
    try {
      await person.load()
      missing.value = false
    } catch (error) {
      if (!isNotFound(error)) throw error
      missing.value = true
    }
  }
  const loadFailed = useLoadErrorHandler(person.value)
  const load = () => loadOrThrow().catch(loadFailed)
  void load()
  const refresh = () => {
    if (social.blocking !== person.value.value?.person.id) loadOrThrow().catch(ignoreApiError)
  }
  useLiveStream({ update: refresh })

  /** Sends or accepts a friend request. The store reports errors. */
  const befriend = useSocialAction(async () => {
    const { id } = person.value.value?.person ?? {}
    if (!id) return null
    const { relation = null } = await person.change({}, async () => {
      const relation = await social.requestFriend(id)
      return relation ? { relation } : {}
    })
    return relation
  }, async relation => {
    // Live events don't tell strangers that somebody has left.
    if (!relation) return loadOrThrow().catch(ignoreApiError)
    ui.toast(relation === 'friend' ? 'social.g2.accepted' : 'social.g3.requestSent', 'info')
    if (relation === 'friend') await load()
  })

  /** Ends the friendship or withdraws the request. */
  const part = useSocialAction(async () => {
    if (person.value.value) await social.removeFriend(person.value.value.person.id)
  }, load)

  function leaveAfterBlocking() {
    missing.value = false // Don't show an error while the page is left.
    ui.toast('social.g3.blocked', 'info', { name: person.value.value?.person.displayName })
    void router.replace('/buddy')
  }

  return { profile: person.value, missing, failed: person.failed, load, befriend, part, leaveAfterBlocking }
}

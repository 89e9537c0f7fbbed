import { ref } from 'vue'
import { useRouter } from 'vue-router'
import { isNotFound } from '@/core/api'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/faults'
import { useLiveStream } from '@/core/liveStream'
import { serverRecord } from '@/stores/serverRecord'
import { useSocialStore } from '@/stores/social'
import { useUiStore } from '@/stores/ui'
import { dayKey } from '@/utils/dates/days'
import { useLoadErrorHandler } from '../useLoadErrorHandler'
import { useSocialAction } from '../useSocialAction'

/** Another reader, as far as this one may see them, and what the two can do together. */
export function usePerson(username: string) {
  const router = useRouter()
  const social = useSocialStore()
  const ui = useUiStore()

  const person = serverRecord(() =>
    call('GET /social/users/:username', { params: { username }, query: { today: dayKey() } }), { refresh: () => refresh() })
  /** Nobody has that name, or not for this reader. */
  const missing = ref(false)

  async function ask() {
    try {
      await person.load()
      missing.value = false
    } catch (error) {
      if (!isNotFound(error)) throw error
      missing.value = true
    }
  }
  const loadFailed = useLoadErrorHandler(person.value)
  const load = () => ask().catch(loadFailed)
  void load()
  const refresh = () => {
    if (social.blocking !== person.value.value?.person.id) ask().catch(ignoreApiError)
  }
  useLiveStream({ update: refresh })

  /** Asks for a friendship, or accepts one. The store tells of a failure by itself. */
  const befriend = useSocialAction(async () => {
    const { id } = person.value.value?.person ?? {}
    if (!id) return null
    const { relation = null } = await person.change({}, async () => {
      const relation = await social.requestFriend(id)
      return relation ? { relation } : {}
    })
    return relation
  }, async relation => {
    // Strangers don't hear that somebody has gone.
    if (!relation) return ask().catch(ignoreApiError)
    ui.toast(relation === 'friend' ? 'social.g2.accepted' : 'social.g3.requestSent', 'info')
    if (relation === 'friend') await load()
  })

  /** Ends the friendship, or takes the request back. */
  const part = useSocialAction(async () => {
    if (person.value.value) await social.removeFriend(person.value.value.person.id)
  }, load)

  function leaveAfterBlocking() {
    missing.value = false // On the way out the page stays as it was.
    ui.toast('social.g3.blocked', 'info', { name: person.value.value?.person.displayName })
    void router.replace('/buddy')
  }

  return { profile: person.value, missing, failed: person.failed, load, befriend, part, leaveAfterBlocking }
}

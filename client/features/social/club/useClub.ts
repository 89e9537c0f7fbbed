import { onMounted, ref } from 'vue'
import { useRouter } from 'vue-router'
import type { Id } from '@contract/records'
import { isNotFound } from '@/core/api'
import { call } from '@/core/call'
import { useLiveStream } from '@/core/liveStream'
import { ignoreApiError } from '@/core/logErrors'
import { serverRecord } from '@/stores/serverRecord'
import { useSharedReadsStore } from '@/stores/sharedReads'
import { useSocialStore } from '@/stores/social'
import { dayKey } from '@/utils/dates/days'
import { useLoadErrorHandler } from '../useLoadErrorHandler'
import { useSocialAction } from '../useSocialAction'

/** Data of a club page, and the actions of members and visitors. */
export function useClub(id: Id) {
  const router = useRouter()
  const social = useSocialStore()
  const groupReads = useSharedReadsStore()
  const { club, failed, gone, isLeaving, load, markAsGone } = useClubRecord(id)
  const params = { id }

  async function joinClub() {
    try {
      await call('POST /social/clubs/:id/join', { params, query: { today: dayKey() } })
    } catch (error) {
      // Visitors get no live event when a club is closed.
      if (isNotFound(error)) markAsGone()
      throw error
    }
  }

  async function leaveClub() {
    isLeaving.value = true
    try {
      await call('POST /social/clubs/:id/leave', { params, query: {} })
    } catch (error) {
      isLeaving.value = false
      throw error
    }
    social.load().catch(ignoreApiError)
  }

  const join = useSocialAction(joinClub, load)
  const readAlong = useSocialAction((readId: Id) => groupReads.join(readId), load)
  const vote = useSocialAction((pollId: Id, optionId: Id) =>
    call('POST /social/polls/:id/vote', { params: { id: pollId }, body: { optionId } }), load)
  const leave = useSocialAction(leaveClub, () => router.replace('/buddy'))

  return { club, failed, gone, load, join, readAlong, vote, leave }
}

/** Loads a club, and keeps it current while its page is open. */
function useClubRecord(id: Id) {
  const { value: club, failed, load: loadOrThrow, clear } = serverRecord(() =>
    call('GET /social/clubs/:id', { params: { id }, query: { today: dayKey() } }), { refresh: refreshClub })
  const handleLoadError = useLoadErrorHandler(club)
  /** Whether the reader is leaving the club. Updates are ignored then. */
  const isLeaving = ref(false)
  /** Whether the club was closed, or is private and the reader left it on another device. */
  const gone = ref(false)

  async function tryToLoad(reportError: (error: unknown) => void) {
    if (isLeaving.value) return
    try {
      await loadOrThrow()
      gone.value = false
    } catch (error) {
      if (isNotFound(error)) markAsGone()
      else reportError(error)
    }
  }
  const load = () => tryToLoad(handleLoadError)
  async function refreshClub() {
    if (!gone.value) await tryToLoad(ignoreApiError)
  }

  function markAsGone() {
    if (isLeaving.value) return
    clear()
    gone.value = failed.value = true
  }

  onMounted(load)
  useLiveStream({
    message: ({ groupReadId }) => { if (groupReadId === club.value?.current?.id) void refreshClub() },
    update: refreshClub,
  })

  return { club, failed, gone, isLeaving, load, markAsGone }
}

export type ClubActions = ReturnType<typeof useClub>

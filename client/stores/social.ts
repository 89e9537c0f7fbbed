import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { Relation } from '@contract/keys'
import type { Id, Invitation, SocialOverview } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError, logUnexpectedError } from '@/core/faults'
import { responsesInOrder } from '@/core/latest'
import { dedupeDuringLaunch } from '@/core/launchLoads'
import { dayKey } from '@/utils/dates/days'
import { isFinishedTogether } from '@/utils/social/sharedReads'
import { socialErrorKey } from '@/utils/social/socialTexts'
import { booksChanged, personBlocked, readerChanged } from './events'
import { optimisticRemoval } from './optimisticRemoval'
import { serverRecord } from './serverRecord'
import { useUiStore } from './ui'

/** Friends, what they read, and what they ask of the reader. */
export const useSocialStore = defineStore('social', () => {
  const ui = useUiStore()

  /** What the server has told last. */
  const serverOverview = serverRecord(() => call('GET /social/overview', { query: { today: dayKey() } }))
  booksChanged.on(serverOverview.invalidate)
  const friends = serverRecord(() => call('GET /social/friends'))
  /** Invitations and recommendations. */
  const removals = optimisticRemoval(serverOverview.invalidate)
  /** How many invitations are open. */
  const invites = ref(0)

  const overview = computed<SocialOverview | null>(() => serverOverview.value.value && {
    ...serverOverview.value.value,
    invitations: serverOverview.value.value.invitations.filter(invitation => !removals.has(invitationKey(invitation))),
    recommendations: serverOverview.value.value.recommendations.filter(({ id }) => !removals.has(id)),
  })
  const firstRead = (kind: 'buddy' | 'club') =>
    overview.value?.reads.find(read => read.kind === kind && !isFinishedTogether(read)) ?? null
  const homeBuddy = computed(() => firstRead('buddy'))
  const homeReadAlong = computed(() => firstRead('club'))

  const startCount = responsesInOrder()

  readerChanged.on(() => {
    invites.value = 0
    blocking.value = null
  })

  const load = () => dedupeDuringLaunch('social', async () => {
    const loaded = await serverOverview.load()
    removals.clearConfirmed()
    countInvitations()
    return loaded
  })

  function countInvitations() {
    if (!overview.value) return
    // From now on a count that was asked for earlier is out of date.
    startCount()()
    invites.value = overview.value.invitations.length
  }

  /** Only keeps the badge fresh: a failure is nobody's concern, and the next change of page asks again. */
  const loadInvites = () => dedupeDuringLaunch('socialInvites', async () => {
    const isInOrder = startCount()
    const { count } = await call('GET /social/invitations/count')
    if (isInOrder()) invites.value = count
  }).catch(ignoreApiError)

  function showError(error: unknown) {
    logUnexpectedError(error)
    ui.toast(socialErrorKey(error))
  }

  /** Accepts or declines an invitation. */
  async function answer(invitation: Invitation, accept: boolean) {
    const answering = removals.hideAndSend(invitationKey(invitation), () => sendInvitationAnswer(invitation, accept))
    countInvitations()
    try {
      await answering
    } catch (error) {
      countInvitations()
      showError(error)
      return
    }
    // The book comes into the library with the read.
    if (accept && invitation.groupReadId) void booksChanged.trigger()
    // The server has taken the answer, whether or not the new overview arrives.
    await load().catch(ignoreApiError)
  }

  const changeFriends = <Answer>(change: Promise<Answer>) => change.finally(() => {
    friends.invalidate()
    serverOverview.invalidate()
  })

  /** Yields how the two stand to each other now; null when the server said no. */
  async function requestFriend(userId: Id): Promise<Relation | null> {
    try {
      return (await changeFriends(call('POST /social/friends', { body: { userId } }))).relation
    } catch (error) {
      showError(error)
      return null
    }
  }

  const acceptFriend = (id: Id) => changeFriends(call('POST /social/friends/:id/accept', { params: { id } }))

  /** Ends a friendship, declines a request or takes one back. */
  const removeFriend = (id: Id) => changeFriends(call('DELETE /social/friends/:id', { params: { id } }))

  /** Who is being blocked: the server may not know them any more. */
  const blocking = ref<Id | null>(null)

  /** From now on neither finds the other, and nothing here tells of them any more. */
  async function block(userId: Id) {
    blocking.value = userId
    try {
      await sendBlock(userId)
    } finally {
      blocking.value = null
    }
  }

  async function sendBlock(userId: Id) {
    await changeFriends(call('POST /me/blocks', { body: { userId } }))
    friends.clear()
    void personBlocked.trigger(userId)
    await load().catch(error => {
      ignoreApiError(error)
      serverOverview.clear()
    })
  }

  /** Should the server not have taken it, the recommendation returns with the next overview. */
  async function dismissRecommendation(id: Id) {
    await removals.hideAndSend(id, () => call('POST /social/recommendations/:id/dismiss', { params: { id } }).catch(showError))
  }

  return {
    overview, loading: serverOverview.loading, failed: serverOverview.failed, invites, homeBuddy, homeReadAlong,
    friends: friends.value, friendsFailed: friends.failed, loadFriends: friends.load,
    load, loadInvites, error: showError, answer, requestFriend, acceptFriend, removeFriend, blocking, block,
    dismissRecommendation,
  }
})

const invitationKey = ({ groupReadId, clubId }: Invitation) => `${groupReadId ?? ''}/${clubId ?? ''}`

/** Who declines the current read of a club declines the club. */
async function sendInvitationAnswer({ kind, groupReadId, clubId }: Invitation, accept: boolean) {
  const query = { today: dayKey() }
  if (groupReadId) {
    const read = { params: { id: groupReadId } }
    if (accept) return call('POST /social/reads/:id/accept', { ...read, query })
    if (kind !== 'club' || !clubId) return call('POST /social/reads/:id/decline', read)
    return call('POST /social/clubs/:id/leave', { params: { id: clubId } })
  }
  if (!clubId) return
  return call(accept ? 'POST /social/clubs/:id/join' : 'POST /social/clubs/:id/leave', { params: { id: clubId }, query })
}

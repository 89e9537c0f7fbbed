import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { Relation } from '@contract/keys'
import type { Id, Invitation, SocialOverview } from '@contract/records'
import { call } from '@/core/call'
import { responsesInOrder } from '@/core/latest'
import { dedupeDuringLaunch } from '@/core/launchLoads'
import { ignoreApiError, logUnexpectedError } from '@/core/logErrors'
import { dayKey } from '@/utils/dates/days'
import { isFinishedTogether } from '@/utils/social/sharedReads'
import { socialErrorKey } from '@/utils/social/socialTexts'
import { booksChanged, personBlocked, readerChanged } from './events'
import { optimisticRemoval } from './optimisticRemoval'
import { serverRecord } from './serverRecord'
import { useUiStore } from './ui'

/** Friends, shared reads, invitations and recommendations. */
export const useSocialStore = defineStore('social', () => {
  const ui = useUiStore()

  /** The latest overview from the server, including items that the reader has just answered. */
  const serverOverview = serverRecord(() => call('GET /social/overview', { query: { today: dayKey() } }))
  booksChanged.on(serverOverview.invalidate)
  const friends = serverRecord(() => call('GET /social/friends'))
  /** Invitations and recommendations that the reader has just answered or dismissed. */
  const removals = optimisticRemoval(serverOverview.invalidate)
  /** The number of open invitations. */
  const invites = ref(0)

  const overview = computed<SocialOverview | null>(() => serverOverview.value.value && {
    ...serverOverview.value.value,
    invitations: serverOverview.value.value.invitations.filter(invitation => !removals.has(invitationKey(invitation))),
    recommendations: serverOverview.value.value.recommendations.filter(({ id }) => !removals.has(id)),
  })
  /** Finds the first unfinished read with this reader. The overview also has club books that only others read. */
  const firstRead = (kind: 'buddy' | 'club') => overview.value?.reads.find(read =>
    read.kind === kind && read.readers.some(({ me }) => me) && !isFinishedTogether(read)) ?? null
  const homeBuddy = computed(() => firstRead('buddy'))
  const homeReadAlong = computed(() => firstRead('club'))

  const startCount = responsesInOrder()
  /** Marks pending responses as outdated, so that their older counts are dropped. */
  const dropPendingCounts = () => startCount()()

  readerChanged.on(() => {
    invites.value = 0
    idBeingBlocked.value = null
  })

  const load = () => dedupeDuringLaunch('social', async () => {
    const loaded = await serverOverview.load()
    removals.clearConfirmed()
    updateInvitationCount()
    return loaded
  })

  function updateInvitationCount() {
    if (!overview.value) return
    dropPendingCounts()
    invites.value = overview.value.invitations.length
  }

  /** Updates the number in the navigation. Errors are ignored, since the next change of section loads it again. */
  const loadInvites = () => dedupeDuringLaunch('socialInvites', async () => {
    const acceptInOrder = startCount()
    const { count } = await call('GET /social/invitations/count')
    if (acceptInOrder()) invites.value = count
  }).catch(ignoreApiError)

  function showError(error: unknown) {
    logUnexpectedError(error)
    ui.toast(socialErrorKey(error))
  }

  /** Accepts or declines an invitation. */
  async function answer(invitation: Invitation, accept: boolean) {
    const answering = removals.hideAndSend(invitationKey(invitation), () => sendInvitationAnswer(invitation, accept))
    updateInvitationCount()
    try {
      await answering
    } catch (error) {
      updateInvitationCount()
      showError(error)
      return
    }
    const hasAddedBookToLibrary = accept && invitation.groupReadId
    if (hasAddedBookToLibrary) void booksChanged.trigger()
    // The answer is saved even if the new overview fails to load.
    await load().catch(ignoreApiError)
  }

  const changeFriends = <Answer>(change: Promise<Answer>) => change.finally(() => {
    friends.invalidate()
    serverOverview.invalidate()
  })

  /** Sends a friend request. Returns the new relation, or null on failure. */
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

  /** The person who is being blocked. Requests about them may already fail as not found. */
  const idBeingBlocked = ref<Id | null>(null)

  /** Blocks a person and removes them from all loaded data. */
  async function block(userId: Id) {
    idBeingBlocked.value = userId
    try {
      await sendBlock(userId)
    } finally {
      idBeingBlocked.value = null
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

  /** Hides a recommendation. If the request fails, it reappears with the next overview. */
  async function dismissRecommendation(id: Id) {
    await removals.hideAndSend(id, () => call('POST /social/recommendations/:id/dismiss', { params: { id } }).catch(showError))
  }

  return {
    overview, loading: serverOverview.loading, failed: serverOverview.failed, invites, homeBuddy, homeReadAlong,
    friends: friends.value, friendsFailed: friends.failed, loadFriends: friends.load,
    load, loadInvites, error: showError, answer, requestFriend, acceptFriend, removeFriend, idBeingBlocked, block,
    dismissRecommendation,
  }
})

const invitationKey = ({ groupReadId, clubId }: Invitation) => `${groupReadId ?? ''}/${clubId ?? ''}`

async function sendInvitationAnswer(invitation: Invitation, accept: boolean) {
  const { groupReadId, clubId } = invitation
  if (groupReadId) return sendReadAnswer(groupReadId, invitation, accept)
  if (clubId) return sendClubAnswer(clubId, accept)
}

/** Declining the current read of a club also declines the club. */
async function sendReadAnswer(id: Id, { kind, clubId }: Invitation, accept: boolean) {
  if (accept) return call('POST /social/reads/:id/accept', { params: { id }, query: { today: dayKey() } })
  const isClubRead = kind === 'club' && clubId
  if (isClubRead) return call('POST /social/clubs/:id/leave', { params: { id: clubId } })
  return call('POST /social/reads/:id/decline', { params: { id } })
}

function sendClubAnswer(id: Id, accept: boolean) {
  const answerCall = accept ? 'POST /social/clubs/:id/join' : 'POST /social/clubs/:id/leave'
  return call(answerCall, { params: { id }, query: { today: dayKey() } })
}

import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { Relation } from '@contract/keys'
import type { Id, Invitation, SocialOverview } from '@contract/records'
import { apiRequest } from '@/core/api'
import { answersInOrder } from '@/core/latest'
import { dedupeDuringLaunch } from '@/core/launchLoads'
import { dayKey } from '@/utils/dates/days'
import { socialErrorKey } from '@/utils/social/socialTexts'
import { readerChanged } from './channel'
import { useUiStore } from './ui'

/** Friends, what they read, and what they ask of the reader. */
export const useSocialStore = defineStore('social', () => {
  const ui = useUiStore()

  /** What the server has told last. */
  const told = ref<SocialOverview | null>(null)
  /**
   * Invitations and recommendations that the reader has dealt with. They stay out of sight until an overview arrives
   * that was asked for after the server had heard of it, which the value tells.
   */
  const dealtWith = ref(new Map<string, boolean>())
  /** How many invitations are open. */
  const invites = ref(0)
  const loads = ref(0)
  const loading = computed(() => loads.value > 0)

  const overview = computed<SocialOverview | null>(() => told.value && {
    ...told.value,
    invitations: told.value.invitations.filter(invitation => !dealtWith.value.has(invitationKey(invitation))),
    recommendations: told.value.recommendations.filter(({ id }) => !dealtWith.value.has(id)),
  })
  const firstRead = (kind: 'buddy' | 'club') => overview.value?.reads.find(read => read.kind === kind) ?? null
  const homeBuddy = computed(() => firstRead('buddy'))
  const homeReadAlong = computed(() => firstRead('club'))

  const askForOverview = answersInOrder()
  const askForCount = answersInOrder()

  readerChanged.on(() => {
    told.value = null
    dealtWith.value.clear()
    invites.value = 0
    loads.value = 0
  })

  const load = () => dedupeDuringLaunch('social', async () => {
    const isNews = askForOverview()
    const known = [...dealtWith.value.keys()].filter(key => dealtWith.value.get(key))
    loads.value++
    try {
      const answer = await apiRequest<SocialOverview>(`/social/overview?today=${dayKey()}`)
      if (isNews()) {
        told.value = answer
        for (const key of known) dealtWith.value.delete(key)
        countInvitations()
      }
      return answer
    } finally {
      loads.value--
    }
  })

  function countInvitations() {
    if (!overview.value) return
    // From now on a count that was asked for earlier is out of date.
    askForCount()()
    invites.value = overview.value.invitations.length
  }

  /** Only keeps the badge fresh: a failure is nobody's concern. */
  const loadInvites = () => dedupeDuringLaunch('socialInvites', async () => {
    const isNews = askForCount()
    try {
      const { count } = await apiRequest<{ count: number }>('/social/invitations/count')
      if (isNews()) invites.value = count
    } catch {
      // The next change of page asks again.
    }
  })

  const error = (fault: unknown) => ui.toast(socialErrorKey(fault))

  /** Accepts or declines an invitation. */
  async function answer(invitation: Invitation, accept: boolean) {
    const key = invitationKey(invitation)
    dealtWith.value.set(key, false)
    countInvitations()
    try {
      const path = answerPath(invitation, accept)
      if (path) await apiRequest(path, { method: 'POST' })
    } catch (fault) {
      dealtWith.value.delete(key)
      countInvitations()
      error(fault)
      return
    }
    dealtWith.value.set(key, true)
    // The server has taken the answer, whether or not the new overview arrives.
    await load().catch(() => {})
  }

  /** Yields how the two stand to each other now; null when the server said no. */
  async function requestFriend(userId: Id): Promise<Relation | null> {
    try {
      const options = { method: 'POST', body: { userId } }
      return (await apiRequest<{ relation: Relation }>('/social/friends', options)).relation
    } catch (fault) {
      error(fault)
      return null
    }
  }

  const acceptFriend = (id: Id) => apiRequest<void>(`/social/friends/${id}/accept`, { method: 'POST' })

  /** Ends a friendship, declines a request or takes one back. */
  const removeFriend = (id: Id) => apiRequest<void>(`/social/friends/${id}`, { method: 'DELETE' })

  /** Should the server not have taken it, the recommendation returns with the next overview. */
  async function dismissRecommendation(id: Id) {
    dealtWith.value.set(id, false)
    await apiRequest(`/social/recommendations/${id}/dismiss`, { method: 'POST' }).catch(error)
    dealtWith.value.set(id, true)
  }

  return {
    overview, loading, invites, homeBuddy, homeReadAlong,
    load, loadInvites, error, answer, requestFriend, acceptFriend, removeFriend, dismissRecommendation,
  }
})

const invitationKey = ({ groupReadId, clubId }: Invitation) => `${groupReadId ?? ''}/${clubId ?? ''}`

/** Where the answer to an invitation goes. Who declines the current read of a club declines the club. */
function answerPath({ kind, groupReadId, clubId }: Invitation, accept: boolean): string | null {
  const today = `?today=${dayKey()}`
  if (groupReadId) {
    if (accept) return `/social/reads/${groupReadId}/accept${today}`
    return kind === 'club' && clubId ? `/social/clubs/${clubId}/leave` : `/social/reads/${groupReadId}/decline`
  }
  return clubId ? `/social/clubs/${clubId}/${accept ? 'join' : 'leave'}${today}` : null
}

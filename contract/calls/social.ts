/*
 * Types the calls between people: finding and adding friends, blocking, recommending books,
 * reading together with chat, and clubs with invitations, polls and books. Friends, reads and
 * clubs are addressed by an id in the path, profiles by username. Requests come from the social
 * schemas and the shared `withToday`, answers from the records or, for small results such as a
 * count, from types written in place.
 */
import type { Relation } from '../keys'
import type * as records from '../records'
import type { withToday } from '../requests/shared'
import type * as schemas from '../requests/social'
import type { In } from './types'

/**
 * Some `POST` calls, such as accepting a read or joining a club, carry `withToday` in the query
 * and have no body, so the server must read it from there. Leaving a club takes it as `Partial`,
 * so its fields may be left out, but joining requires whatever the schema requires. Blocking
 * reuses the `friend` schema: a change to that schema affects both adding friends and blocking.
 * Unblocking names the person by `userId` in the path instead.
 */
export interface SocialCalls {
  'GET /social/overview': { query: In<typeof withToday>, answer: records.SocialOverview }
  'GET /social/invitations/count': { answer: { count: number } }

  'GET /social/find': { answer: records.FindFriends }
  'GET /social/people': { query: In<typeof schemas.peopleQuery>, answer: records.PersonMatch[] }
  'POST /social/contacts': { body: In<typeof schemas.contacts>, answer: { matched: number } }
  'GET /social/friends': { answer: records.Friend[] }
  'POST /social/friends': { body: In<typeof schemas.friend>, answer: { relation: Relation } }
  'POST /social/friends/:id/accept': { answer: void }
  'DELETE /social/friends/:id': { answer: void }
  'GET /social/users/:username': { query: In<typeof withToday>, answer: records.PersonProfile }
  'GET /me/share': { answer: records.ProfileShareData }

  'GET /me/blocks': { answer: records.BlockedUser[] }
  'POST /me/blocks': { body: In<typeof schemas.friend>, answer: void }
  'DELETE /me/blocks/:userId': { answer: void }

  'POST /social/recommendations': { body: In<typeof schemas.recommendation>, answer: void }
  'POST /social/recommendations/:id/dismiss': { answer: void }

  'POST /social/buddy-reads': { body: In<typeof schemas.buddyRead>, answer: records.StartedBuddyRead }
  'GET /social/reads/:id': { query: In<typeof withToday>, answer: records.GroupRead }
  'PATCH /social/reads/:id': { body: In<typeof schemas.pace>, answer: void }
  'POST /social/reads/:id/accept': { query: In<typeof withToday>, answer: void }
  'POST /social/reads/:id/decline': { answer: void }
  'GET /social/reads/:id/messages': { query: In<typeof schemas.messagesQuery>, answer: records.ChatMessage[] }
  'POST /social/reads/:id/messages': { body: In<typeof schemas.message>, answer: records.ChatMessage }
  'POST /social/reads/:id/seen': { body: In<typeof schemas.seenMark>, answer: void }
  'GET /social/reads/:id/share': { answer: records.ReadShare }
  'GET /social/together/:userId': { query: In<typeof schemas.togetherQuery>, answer: records.YearTogether }

  'POST /social/clubs': { body: In<typeof schemas.club>, answer: { id: records.Id } }
  'GET /social/clubs/:id': { query: In<typeof withToday>, answer: records.Club }
  'POST /social/clubs/:id/join': { query: In<typeof withToday>, answer: void }
  'POST /social/clubs/:id/leave': { query: Partial<In<typeof withToday>>, answer: void }
  'POST /social/clubs/:id/invite': { body: In<typeof schemas.clubInvitation>, answer: void }
  'POST /social/clubs/:id/polls': { body: In<typeof schemas.poll>, answer: void }
  'POST /social/polls/:id/vote': { body: In<typeof schemas.vote>, answer: void }
  'POST /social/clubs/:id/books': { body: In<typeof schemas.nextBook>, answer: void }
}

import type { Relation } from '../keys'
import type * as told from '../records'
import type { withToday } from '../requests/shared'
import type * as input from '../requests/social'
import type { In } from './types'

export interface SocialCalls {
  'GET /social/overview': { query: In<typeof withToday>, answer: told.SocialOverview }
  'GET /social/invitations/count': { answer: { count: number } }

  'GET /social/find': { answer: told.FindFriends }
  'GET /social/people': { query: In<typeof input.peopleQuery>, answer: told.PersonMatch[] }
  'POST /social/contacts': { body: In<typeof input.contacts>, answer: { matched: number } }
  'GET /social/friends': { answer: told.Friend[] }
  'POST /social/friends': { body: In<typeof input.friend>, answer: { relation: Relation } }
  'POST /social/friends/:id/accept': { answer: void }
  'DELETE /social/friends/:id': { answer: void }
  'GET /social/users/:username': { query: In<typeof withToday>, answer: told.PersonProfile }
  'GET /me/share': { answer: told.ProfileShareData }

  'GET /me/blocks': { answer: told.BlockedUser[] }
  'POST /me/blocks': { body: In<typeof input.friend>, answer: void }
  'DELETE /me/blocks/:userId': { answer: void }

  'POST /social/recommendations': { body: In<typeof input.recommendation>, answer: void }
  'POST /social/recommendations/:id/dismiss': { answer: void }

  'POST /social/buddy-reads': { body: In<typeof input.buddyRead>, answer: { id: told.Id } }
  'GET /social/reads/:id': { query: In<typeof withToday>, answer: told.GroupRead }
  'PATCH /social/reads/:id': { body: In<typeof input.pace>, answer: void }
  'POST /social/reads/:id/accept': { query: In<typeof withToday>, answer: void }
  'POST /social/reads/:id/decline': { answer: void }
  'GET /social/reads/:id/messages': { query: In<typeof input.messagesQuery>, answer: told.ChatMessage[] }
  'POST /social/reads/:id/messages': { body: In<typeof input.message>, answer: told.ChatMessage }
  'POST /social/reads/:id/seen': { body: In<typeof input.seenMark>, answer: void }
  'GET /social/reads/:id/share': { answer: told.ReadShare }
  'GET /social/together/:userId': { query: In<typeof input.togetherQuery>, answer: told.YearTogether }

  'POST /social/clubs': { body: In<typeof input.club>, answer: { id: told.Id } }
  'GET /social/clubs/:id': { query: In<typeof withToday>, answer: told.Club }
  'POST /social/clubs/:id/join': { query: In<typeof withToday>, answer: void }
  'POST /social/clubs/:id/leave': { query: Partial<In<typeof withToday>>, answer: void }
  'POST /social/clubs/:id/invite': { body: In<typeof input.clubInvitation>, answer: void }
  'POST /social/clubs/:id/polls': { body: In<typeof input.poll>, answer: void }
  'POST /social/polls/:id/vote': { body: In<typeof input.vote>, answer: void }
  'POST /social/clubs/:id/books': { body: In<typeof input.nextBook>, answer: void }
}

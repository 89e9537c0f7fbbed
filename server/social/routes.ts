/*
 * Connects the social HTTP endpoints to the functions that do the work. Each handler receives the
 * database, the signed-in reader and the input described by its schemas, and passes on the
 * reader's id with the values needed. Access rules and error codes are left to the called
 * functions, so a handler stays a single call. Two handlers also open the transaction that their
 * function runs in.
 */
import { z } from 'zod'
import * as input from '@contract/requests/social'
import { localDate, withToday } from '../http/days'
import { Routes } from '../http/routes'
import { loadClubPage } from './clubs/clubPage'
import { joinClub, createClub, inviteToClub, leaveClub, startNextBook } from './clubs/clubs'
import { startPoll, vote } from './clubs/polls'
import { countInvitations, loadSocialOverview } from './overview'
import { loadBlockedReaders, blockReader, unblockReader } from './people/blocks'
import { loadFindFriendsPage, findPeople, matchContacts } from './people/findPeople'
import { acceptFriend, loadFriends, removeFriend, requestFriend } from './people/friends'
import { loadPersonProfile, loadProfileShare } from './people/personProfile'
import { dismissRecommendation, recommend } from './people/recommendations'
import { changePace, startBuddyRead } from './reads/buddyReads'
import { acceptReadInvitation, leaveSharedRead } from './reads/joining'
import { loadSharedReadPage } from './reads/sharedReadPage'
import { loadMessagesAndMarkSeen, sendMessage, markMessagesSeen } from './reads/talk'
import { loadSharedReadSummary, loadYearTogether } from './reads/together'

/**
 * The calls below add their routes to this object while the module loads, so importing it is
 * enough to get the complete set.
 */
export const social = new Routes()

/**
 * For actions that depend on the caller's calendar day, which can differ from the server's day.
 */
const onToday = z.object({ today: localDate })

social.reader('GET /social/overview', { query: withToday }, ({ db, reader, query }) =>
  loadSocialOverview(db, reader.id, query.today))

social.reader('GET /social/invitations/count', {}, ({ db, reader }) => countInvitations(db, reader.id))

social.reader('GET /social/find', {}, ({ db, reader }) => loadFindFriendsPage(db, reader.id))

// Of the routes here, only this one and the contacts route name a `limit`. Each has its own, so
// searching and matching contacts are not counted under the same name.
social.reader('GET /social/people', { query: input.peopleQuery, limit: 'peopleSearch' }, ({ db, reader, query }) =>
  findPeople(db, reader.id, query.q))

// This is a lookup, but it uses POST so that the list of hashes travels in the body and not in the
// URL.
social.reader('POST /social/contacts', { body: input.contacts, limit: 'contacts' }, ({ db, reader, body }) =>
  matchContacts(db, reader.id, body.hashes))

social.reader('GET /social/friends', {}, ({ db, reader }) => loadFriends(db, reader.id))

social.reader('POST /social/friends', { body: input.friend }, ({ db, reader, body }) =>
  requestFriend(db, reader.id, body.userId))

social.reader('POST /social/friends/:id/accept', {}, ({ db, reader, params }) => acceptFriend(db, reader.id, params.id))

// `:id` is the id of the other reader, not of a friendship.
social.reader('DELETE /social/friends/:id', {}, ({ db, reader, params }) => removeFriend(db, reader.id, params.id))

social.reader('GET /social/users/:username', { query: withToday }, ({ db, reader, params, query }) =>
  loadPersonProfile(db, reader.id, params.username, query.today))

social.reader('GET /me/share', {}, ({ db, reader }) => loadProfileShare(db, reader.id))

social.reader('POST /social/recommendations', { body: input.recommendation }, ({ db, reader, body }) =>
  recommend(db, reader.id, body))

social.reader('POST /social/recommendations/:id/dismiss', {}, ({ db, reader, params }) =>
  dismissRecommendation(db, reader.id, params.id))

// The contract's schema has no day of its own here, so `today` is added and reaches the function
// with the rest of the body. Posting the same book again with a different chapter count corrects
// the existing read, which the tests of live events rely on.
social.reader('POST /social/buddy-reads', { body: input.buddyRead.extend({ today: localDate }) },
  ({ db, reader, body }) => startBuddyRead(db, reader.id, body))

social.reader('GET /social/reads/:id', { query: withToday }, ({ db, reader, params, query }) =>
  loadSharedReadPage(db, reader.id, params.id, query.today))

// This isn't reserved for the reader who started the read: another member who has joined can
// change the pace too.
social.reader('PATCH /social/reads/:id', { body: input.pace }, ({ db, reader, params, body }) =>
  changePace(db, reader.id, params.id, body))

// The function expects a transaction, so it is opened here. What it writes through `tx` is kept as
// a whole or not at all.
social.reader('POST /social/reads/:id/accept', { query: onToday }, ({ db, reader, params, query }) =>
  db.transaction(tx => acceptReadInvitation(tx, reader.id, params.id, query.today)))

// Declining and leaving are the same operation. An invited reader turns the invitation down with
// it, and a joined one leaves the read.
social.reader('POST /social/reads/:id/decline', {}, ({ db, reader, params }) =>
  db.transaction(tx => leaveSharedRead(tx, reader.id, params.id)))

// This GET also writes: it moves the reader's seen mark to the latest message, except when an
// older page is requested with `before`. Fetching it in advance would clear the unread count of
// messages that nobody has looked at.
social.reader('GET /social/reads/:id/messages', { query: input.messagesQuery }, ({ db, reader, params, query }) =>
  loadMessagesAndMarkSeen(db, reader.id, params.id, query))

// A client that sends its own message id can repeat the request after a lost response. It then
// gets the stored message back, and no second event is published.
social.reader('POST /social/reads/:id/messages', { body: input.message }, ({ db, reader, params, body }) =>
  sendMessage(db, reader.id, params.id, body))

// The mark only moves forward. An id that doesn't belong to this conversation changes nothing,
// because no message number is found for it.
social.reader('POST /social/reads/:id/seen', { body: input.seenMark }, ({ db, reader, params, body }) =>
  markMessagesSeen(db, reader.id, params.id, body.topic, body.messageId))

// Fails with `not_finished` until everybody has finished, so clients should expect that error
// during a read.
social.reader('GET /social/reads/:id/share', {}, ({ db, reader, params }) => loadSharedReadSummary(db, reader.id, params.id))

social.reader('GET /social/together/:userId', { query: input.togetherQuery }, ({ db, reader, params, query }) =>
  loadYearTogether(db, reader.id, params.userId, query.year))

social.reader('POST /social/clubs', { body: input.club.extend({ today: localDate }) }, ({ db, reader, body }) =>
  createClub(db, reader.id, body))

social.reader('GET /social/clubs/:id', { query: withToday }, ({ db, reader, params, query }) =>
  loadClubPage(db, reader.id, params.id, query.today))

social.reader('POST /social/clubs/:id/join', { query: onToday }, ({ db, reader, params }) =>
  joinClub(db, reader.id, params.id))

social.reader('POST /social/clubs/:id/leave', {}, ({ db, reader, params }) => leaveClub(db, reader.id, params.id))

social.reader('POST /social/clubs/:id/invite', { body: input.clubInvitation }, ({ db, reader, params, body }) =>
  inviteToClub(db, reader.id, params.id, body.userIds))

social.reader('POST /social/clubs/:id/polls', { body: input.poll }, ({ db, reader, params, body }) =>
  startPoll(db, reader.id, params.id, body))

// A poll is addressed by its own id, without the club. `vote` therefore has to find out from the
// poll whether the reader may take part.
social.reader('POST /social/polls/:id/vote', { body: input.vote }, ({ db, reader, params, body }) =>
  vote(db, reader.id, params.id, body.optionId))

// `startsOn` in the body is the planned first day, while `today` is the caller's current day. They
// are separate because a book can be planned ahead.
social.reader('POST /social/clubs/:id/books', { body: input.nextBook.extend({ today: localDate }) },
  ({ db, reader, params, body }) => startNextBook(db, reader.id, params.id, body))

social.reader('GET /me/blocks', {}, ({ db, reader }) => loadBlockedReaders(db, reader.id))

// Shares its schema with the friend request, since both need just a `userId`. A field added for
// one of them would also be accepted by the other.
social.reader('POST /me/blocks', { body: input.friend }, ({ db, reader, body }) =>
  blockReader(db, reader.id, body.userId))

social.reader('DELETE /me/blocks/:userId', {}, ({ db, reader, params }) => unblockReader(db, reader.id, params.userId))

/*
 * Connects the HTTP routes for challenges to the functions that do the work; the handlers only
 * pick the arguments. The reader's id comes from the route context, not from the request's
 * parameters. Handlers that need the day take `today` from the query for reads and from the body
 * for writes.
 */
import * as input from '@contract/requests/challenges'
import { localDate, withToday } from '../http/days'
import { Routes } from '../http/routes'
import { buildChallenge, loadTbrLetters } from './challenge'
import { changeChallenge, chooseBookForSlot, startChallenge } from './changes'
import { loadChallengeOverview } from './overview'
import { loadSeasonChallenge } from './season'

export const challenges = new Routes()

challenges.reader('GET /challenges', { query: withToday }, ({ db, reader, query }) =>
  loadChallengeOverview(db, reader.id, query.today))

challenges.reader('POST /challenges', { body: input.newChallenge.safeExtend({ today: localDate }) },
  ({ db, reader, body }) => startChallenge(db, reader.id, body))

// This path also fits `/challenges/:id` with `season` as the id; it is registered ahead of that
// route.
challenges.reader('GET /challenges/season', { query: withToday }, ({ db, reader, query }) =>
  loadSeasonChallenge(db, reader.id, query.today))

challenges.reader('GET /challenges/:id', { query: withToday }, ({ db, reader, params, query }) =>
  buildChallenge(db, reader.id, params.id, query.today))

challenges.reader('GET /challenges/:id/tbr', {}, ({ db, reader, params }) => loadTbrLetters(db, reader.id, params.id))

challenges.reader('PATCH /challenges/:id', { body: input.challengeChange.extend({ today: localDate }) },
  ({ db, reader, params, body }) => changeChallenge(db, reader.id, params.id, body))

// The slot key comes from the path and the book from the body, so the handler passes the fields
// one by one instead of the whole body.
challenges.reader('PUT /challenges/:id/slots/:key', { body: input.slotChoice.extend({ today: localDate }) },
  ({ db, reader, params, body }) =>
    chooseBookForSlot(db, reader.id, params.id, params.key, body.userBookId, body.today))

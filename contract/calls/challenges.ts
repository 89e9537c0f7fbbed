/*
 * Types the calls that list, create, read and change challenges and fill their slots. Creating,
 * changing and filling a slot answer the `Challenge`.
 */
import type * as records from '../records'
import type * as schemas from '../requests/challenges'
import type { withToday } from '../requests/shared'
import type { In } from './types'

/**
 * `PathNames` gives `id` and `key` for the slot call. `/challenges/season` also fits
 * `/challenges/:id`.
 */
export interface ChallengeCalls {
  'GET /challenges': { query: In<typeof withToday>, answer: records.ChallengeOverview }
  'POST /challenges': { body: In<typeof schemas.newChallenge>, answer: records.Challenge }
  'GET /challenges/season': { query: In<typeof withToday>, answer: records.SeasonChallenge }
  'GET /challenges/:id': { query: In<typeof withToday>, answer: records.Challenge }
  'GET /challenges/:id/tbr': { answer: records.TbrLetters }
  'PATCH /challenges/:id': { body: In<typeof schemas.challengeChange>, answer: records.Challenge }
  'PUT /challenges/:id/slots/:key': { body: In<typeof schemas.slotChoice>, answer: records.Challenge }
}

import type * as told from '../records'
import type * as input from '../requests/challenges'
import type { withToday } from '../requests/shared'
import type { In } from './types'

export interface ChallengeCalls {
  'GET /challenges': { query: In<typeof withToday>, answer: told.ChallengeOverview }
  'POST /challenges': { body: In<typeof input.newChallenge>, answer: told.Challenge }
  'GET /challenges/season': { query: In<typeof withToday>, answer: told.SeasonChallenge }
  'GET /challenges/:id': { query: In<typeof withToday>, answer: told.Challenge }
  'PATCH /challenges/:id': { body: In<typeof input.challengeChange>, answer: told.Challenge }
  'PUT /challenges/:id/slots/:key': { body: In<typeof input.slotChoice>, answer: told.Challenge }
}

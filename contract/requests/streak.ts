/*
 * Validates a partial change to the streak, in which kind, threshold and freezes may each be left
 * out.
 */
import { z } from 'zod'
import { streakKinds, thresholds } from '../keys'
import { code, day } from './shared'

export const streakChange = z.object({
  kind: z.enum(streakKinds, code('invalid_streak_kind')).optional(),
  threshold: z.enum(thresholds, code('invalid_streak_threshold')).optional(),
  freezes: z.boolean().optional(),
  today: day,
})
export type StreakChange = z.infer<typeof streakChange>

/*
 * Checks requests for the feed and bestsellers, and the dismissal or rating of a work.
 */
import { z } from 'zod'
import { discoverMoods, dismissKinds, locales, seasons } from '../keys'
import { id } from './shared'

export const feedQuery = z.object({
  season: z.enum(seasons),
  lang: z.enum(locales),
  mood: z.enum(discoverMoods).optional(),
})
export type FeedQuery = z.infer<typeof feedQuery>

export const bestsellersQuery = z.object({ lang: z.enum(locales) })

export const dismissal = z.object({ workId: id, kind: z.enum(dismissKinds) })

/**
 * Takes whole stars only, unlike the shared `rating`, which allows halves.
 */
export const quickRating = z.object({ workId: id, rating: z.int().min(1).max(5) })

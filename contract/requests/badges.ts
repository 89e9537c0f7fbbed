/*
 * Limits a request to 1000 badge keys of 100 characters.
 */
import { z } from 'zod'

export const seenBadges = z.object({ keys: z.array(z.string().max(100)).max(1000), shown: z.boolean().nullish() })

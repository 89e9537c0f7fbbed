/*
 * Builds the path of a challenge or of a page below it.
 */
import type { Id } from '@contract/records'

/**
 * Encoding each part keeps a slash inside it from adding a level: 'a' and 'A/B' give
 * /challenges/a/A%2FB.
 */
export const challengePath = (id: Id, ...pages: string[]) =>
  ['/challenges', ...[id, ...pages].map(encodeURIComponent)].join('/')

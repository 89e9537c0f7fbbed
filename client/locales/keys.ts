import type catalog from './en/catalog.json'
import type challenges from './en/challenges.json'
import type challengeshare from './en/challengeshare.json'
import type common from './en/common.json'
import type covers from './en/covers.json'
import type discover from './en/discover.json'
import type find from './en/find.json'
import type home from './en/home.json'
import type homepick from './en/homepick.json'
import type kast from './en/kast.json'
import type onboarding from './en/onboarding.json'
import type profile from './en/profile.json'
import type review from './en/review.json'
import type search from './en/search.json'
import type sharecase from './en/sharecase.json'
import type slots from './en/slots.json'
import type social from './en/social.json'
import type stats from './en/stats.json'
import type taba from './en/taba.json'
import type tabhome from './en/tabhome.json'
import type wrapped from './en/wrapped.json'

/** The paths to all texts of a tree; those in a list go by their place, such as `home.days.0`. */
type PathsIn<Tree> = Tree extends readonly unknown[] ? `${number}` : {
  [Name in keyof Tree & string]: Tree[Name] extends string ? Name : `${Name}.${PathsIn<Tree[Name]>}`
}[keyof Tree & string]

/** Every text of the app, by the names that the English catalogs give it. */
export type MessageKey =
  | PathsIn<typeof catalog> | PathsIn<typeof challenges> | PathsIn<typeof challengeshare> | PathsIn<typeof common>
  | PathsIn<typeof covers> | PathsIn<typeof discover> | PathsIn<typeof find> | PathsIn<typeof home>
  | PathsIn<typeof homepick> | PathsIn<typeof kast> | PathsIn<typeof onboarding> | PathsIn<typeof profile>
  | PathsIn<typeof review> | PathsIn<typeof search> | PathsIn<typeof sharecase> | PathsIn<typeof slots>
  | PathsIn<typeof social> | PathsIn<typeof stats> | PathsIn<typeof taba> | PathsIn<typeof tabhome>
  | PathsIn<typeof wrapped>

/**
 * For a key that ends in a word of the server. Where words may be missing for it, ask `te`; only codes below `errors.`
 * always have a text.
 */
export const dynamicKey = (key: string) => key as MessageKey

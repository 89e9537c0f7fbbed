import { visibilities, type Visibility } from './keys'

/** Other readers and guests who may see something that belongs to a reader. */
export type Audience = 'everybody' | 'friends' | 'nobody'

/** The audience of each level. SQL functions such as `is_for_others` repeat these rules, and a test compares them. */
export const audiences: Record<Visibility, Audience> = {
  everyone: 'everybody',
  friends: 'friends',
  private: 'nobody',
}

export const isForEverybody = (level: Visibility) => audiences[level] === 'everybody'

export const isForFriends = (level: Visibility) => isForEverybody(level) || audiences[level] === 'friends'

/** Whether anybody but the owner may see something with this level. */
export const isForOthers = (level: Visibility) => audiences[level] !== 'nobody'

export const stricterOf = (a: Visibility, b: Visibility) => visibilities.indexOf(a) > visibilities.indexOf(b) ? a : b

import { visibilities, type Visibility } from './keys'

/** Who sees what has a level, besides its owner. */
export type Audience = 'everybody' | 'friends' | 'nobody'

/** Each level says here for whom it is, and nowhere else. */
export const audiences: Record<Visibility, Audience> = {
  everyone: 'everybody',
  friends: 'friends',
  private: 'nobody',
}

export const isForEverybody = (level: Visibility) => audiences[level] === 'everybody'

export const isForFriends = (level: Visibility) => isForEverybody(level) || audiences[level] === 'friends'

/** Whether anybody but the owner sees it. */
export const isForOthers = (level: Visibility) => audiences[level] !== 'nobody'

export const stricterOf = (a: Visibility, b: Visibility) => visibilities.indexOf(a) > visibilities.indexOf(b) ? a : b

import type { AccountCalls } from './account'
import type { BadgeCalls } from './badges'
import type { BookcaseCalls } from './bookcase'
import type { BookCalls } from './books'
import type { ChallengeCalls } from './challenges'
import type { DiscoverCalls } from './discover'
import type { GoalCalls } from './goals'
import type { HomeCalls } from './home'
import type { ImportCalls } from './imports'
import type { LibraryCalls } from './library'
import type { RecapCalls } from './recaps'
import type { SettingsCalls } from './settings'
import type { SocialCalls } from './social'
import type { StampCalls } from './stamps'
import type { StatsCalls } from './stats'
import type { StreakCalls } from './streak'

/**
 * All API calls with the types of their query, body and response. A call without a response has `answer: void`. Client
 * and server both check their calls against these types. Calls that return files, pages or event streams aren't listed.
 */
export interface Calls extends
  AccountCalls, BadgeCalls, BookcaseCalls, BookCalls, ChallengeCalls, DiscoverCalls, GoalCalls, HomeCalls, ImportCalls,
  LibraryCalls, RecapCalls, SettingsCalls, SocialCalls, StampCalls, StatsCalls, StreakCalls {}

export type CallName = keyof Calls

export type { PathNames } from './types'

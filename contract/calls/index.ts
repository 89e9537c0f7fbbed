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
 * Every call of the API: its query, its body, and the record that answers it, `void` where there is none. The server's
 * routes and the client's calls both take their types from here. What answers a file, a page or a stream of events is
 * fetched by its address and stands in the server's routes alone.
 */
export interface Calls extends
  AccountCalls, BadgeCalls, BookcaseCalls, BookCalls, ChallengeCalls, DiscoverCalls, GoalCalls, HomeCalls, ImportCalls,
  LibraryCalls, RecapCalls, SettingsCalls, SocialCalls, StampCalls, StatsCalls, StreakCalls {}

export type CallName = keyof Calls

export type { PathNames } from './types'

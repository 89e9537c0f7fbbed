import type { AccountCalls } from './account'
import type { ShelfCalls } from './bookcase'
import type { BookCalls } from './books'
import type { ChallengeCalls } from './challenges'
import type { DiscoverCalls } from './discover'
import type { ImportCalls } from './imports'
import type { LibraryCalls } from './library'
import type { SettingsCalls } from './settings'
import type { SocialCalls } from './social'
import type { StampCalls } from './stamps'
import type { StatsCalls } from './stats'

/**
 * Every call of the API: its query, its body, and the record that answers it, `void` where there is none. The server's
 * routes and the client's calls both take their types from here. What answers a file, a page or a stream of events is
 * fetched by its address and stands in the server's routes alone.
 */
export interface Calls extends
  AccountCalls, BookCalls, ChallengeCalls, DiscoverCalls, ImportCalls, LibraryCalls, SettingsCalls, ShelfCalls,
  SocialCalls, StampCalls, StatsCalls {}

export type CallName = keyof Calls

export type { PathNames } from './types'

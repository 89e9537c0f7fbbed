/*
 * Serves a reader's badge list and marks levels as seen. Without `shown` in the body they count as
 * seen, not merely as announced.
 */
import * as input from '@contract/requests/badges'
import { withToday } from '../http/days'
import { Routes } from '../http/routes'
import { loadBadgeList, markBadgesSeen } from './list'

export const badges = new Routes()

badges.reader('GET /achievements', { query: withToday }, ({ db, reader, query }) => loadBadgeList(db, reader.id, query.today))

badges.reader('POST /achievements/seen', { body: input.seenBadges }, ({ db, reader, body }) =>
  markBadgesSeen(db, reader.id, body.keys, body.shown ?? false))

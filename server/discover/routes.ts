/*
 * Connects the HTTP requests for tips, bestsellers, explanations and feedback to the functions
 * that answer them. Each handler takes the reader's id from the route context, not from the query,
 * path or body.
 */
import * as input from '@contract/requests/discover'
import { Routes } from '../http/routes'
import { loadBestsellers } from './bestsellers'
import { loadDiscoverPage } from './feed'
import { dismiss, rateQuickly } from './feedback'
import { loadTipExplanation } from './why'

export const discover = new Routes()

discover.reader('GET /discover', { query: input.feedQuery }, ({ db, reader, query }) =>
  loadDiscoverPage(db, reader.id, query))

discover.reader('GET /discover/bestsellers', { query: input.bestsellersQuery }, ({ db, reader, query }) =>
  loadBestsellers(db, reader.id, query.lang))

// The work's id comes from the path, so this route declares no query or body schema.
discover.reader('GET /discover/why/:workId', {}, ({ db, reader, params }) =>
  loadTipExplanation(db, reader.id, params.workId))

discover.reader('POST /discover/dismiss', { body: input.dismissal }, ({ db, reader, body }) =>
  dismiss(db, reader.id, body.workId, body.kind))

discover.reader('POST /discover/rate', { body: input.quickRating }, ({ db, reader, body }) =>
  rateQuickly(db, reader.id, body.workId, body.rating))

import type { z } from 'zod'
import type * as records from './records'
import type * as library from './requests/library'
import type * as shared from './requests/shared'

type In<Schema extends z.ZodType> = z.input<Schema>

/**
 * Every call of the API: its query, its body, and the record that answers it, `void` where there is none. The server's
 * routes and the client's calls both take their types from here.
 */
export interface Calls {
  'GET /streak': { query: In<typeof shared.withToday>, answer: records.StreakStatus }
  'PATCH /streak': { body: In<typeof library.streakChange> & In<typeof shared.withToday>, answer: records.StreakStatus }
}

export type CallName = keyof Calls

/** The names in a path: `id` in `/library/:id`. */
export type PathNames<Path extends string>
  = Path extends `${string}:${infer Name}/${infer Rest}` ? Name | PathNames<Rest>
    : Path extends `${string}:${infer Name}` ? Name : never

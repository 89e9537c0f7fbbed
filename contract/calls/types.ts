import type { z } from 'zod'

/** What a schema takes in, before it fills and converts anything. */
export type In<Schema extends z.ZodType> = z.input<Schema>

/** The names in a path: `id` in `/library/:id`. */
export type PathNames<Path extends string>
  = Path extends `${string}:${infer Name}/${infer Rest}` ? Name | PathNames<Rest>
    : Path extends `${string}:${infer Name}` ? Name : never

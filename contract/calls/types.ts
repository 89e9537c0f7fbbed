import type { z } from 'zod'

/** The type of a request as the client sends it, before the schema sets defaults and converts values. */
export type In<Schema extends z.ZodType> = z.input<Schema>

/** Names of the parameters in a path, such as `id` in `/library/:id`. */
export type PathNames<Path extends string>
  = Path extends `${string}:${infer Name}/${infer Rest}` ? Name | PathNames<Rest>
    : Path extends `${string}:${infer Name}` ? Name : never

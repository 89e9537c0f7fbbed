// Texts with a fixed form. The names say which; the server checks the form where a value comes in.

/** YYYY-MM-DD */
export type Day = string
/** YYYY-MM */
export type Month = string
/** HH:MM */
export type TimeOfDay = string
/** ISO 8601 in UTC with milliseconds */
export type Instant = string
/** #RRGGBB */
export type Colour = string
export type Id = string

/** The number of the contract between client and server; both sides name it. */
export const contractNumber = 1

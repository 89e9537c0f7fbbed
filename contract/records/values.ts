// Strings with a fixed format. The server checks the format of each value that it receives.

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

/** Version of the API. The client compares its own with that of the server. */
export const contractNumber = 1

// Keys that describe books, in the order in which they are shown.
export { formats as bookFormats, genres as genreKeys, moods as moodKeys } from '@contract/keys'

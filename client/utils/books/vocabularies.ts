// The words that books are sorted by, in the order in which the reader chooses among them.
export { formats as bookFormats, genres as genreKeys, moods as moodKeys } from '@contract/keys'

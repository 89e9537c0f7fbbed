import type { DiscoverMood, Genre, Mood, Season } from '@contract/keys'
import { seasonWords } from '../books/seasonWords'
import type { Candidate } from './pool'

const sadTopics = ['grief', 'illness', 'loss', 'suicide']
const darkTopics = [...sadTopics, 'war', 'holocaust', 'thriller', 'horror', 'dark_romance']

interface MoodTraits {
  /** Moods in reviews that match this mood. */
  moods: Mood[]
  /** Genres and tags that match this mood if no review names any mood. */
  genres: Genre[]
  tags: string[]
  /** Genres and tags that rule this mood out if no review names any mood. */
  excluded: string[]
}

export const moodTraits: Record<DiscoverMood, MoodTraits> = {
  cozy: { moods: ['relaxing', 'hopeful'], genres: ['cozy_fantasy', 'feelgood'], tags: [], excluded: [...darkTopics, 'satire'] },
  tense: { moods: ['tense', 'dark'], genres: ['thriller', 'horror'], tags: [], excluded: [] },
  tearjerker: { moods: ['sad', 'emotional'], genres: [], tags: sadTopics, excluded: ['horror', 'nonfiction', 'humour'] },
  romantic: {
    moods: ['romantic'], genres: ['romance', 'romantasy', 'dark_romance'], tags: [], excluded: ['thriller', 'horror'],
  },
  mysterious: { moods: ['mysterious'], genres: ['crime'], tags: [], excluded: ['nonfiction', 'biography'] },
  light: { moods: ['lighthearted', 'funny'], genres: ['feelgood'], tags: ['humour', 'comedy'], excluded: darkTopics },
}

export const seasonGenres: Record<Season, Genre[]> = {
  winter: ['cozy_fantasy', 'classics', 'crime'],
  spring: ['romance', 'feelgood', 'poetry'],
  summer: ['feelgood', 'thriller', 'young_adult'],
  autumn: ['horror', 'fantasy', 'historical'],
}

/** Names of seasons that mostly mean something else: "fall in love", "a été publié", "una lente". */
const ambiguousWords = ['fall', 'été', 'lente', 'lato']

/** Words that assign a book to a season. Subjects such as Christmas count as well, since they suit only one season. */
export const seasonKeywords = (season: Season) => [
  ...seasonWords[season].filter(word => !ambiguousWords.includes(word)),
  ...season === 'winter' ? ['christmas', 'snowed_in'] : [],
]

export const overlaps = <T>(a: readonly T[], b: readonly T[]) => a.some(item => b.includes(item))

/** Compares the moods that readers named in reviews. If there are none, genres and tags decide. */
export function fitsMood(mood: DiscoverMood, { moods, genres, tags }: Pick<Candidate, 'moods' | 'genres' | 'tags'>) {
  const traits = moodTraits[mood]
  if (moods.length) return overlaps(moods, traits.moods)
  const isExcluded = overlaps([...genres, ...tags], traits.excluded)
  return !isExcluded && (overlaps(genres, traits.genres) || overlaps(tags, traits.tags))
}

/** Whether a work mentions the season. If it mentions none at all, its genres decide. */
export const fitsSeason = ({ seasons, genres }: Pick<Candidate, 'seasons' | 'genres'>, season: Season): boolean =>
  seasons.length ? seasons.includes(season) : overlaps(genres, seasonGenres[season])

import type { DiscoverMood, Genre, Mood, Season } from '@contract/keys'
import { seasonWords } from '../books/seasonWords'
import type { Candidate } from './pool'

const sad = ['grief', 'illness', 'loss', 'suicide']
const dark = [...sad, 'war', 'holocaust', 'thriller', 'horror', 'dark_romance']

interface MoodTraits {
  /** Those that readers name. */
  moods: Mood[]
  /** What speaks for the mood where nobody has named any, ... */
  genres: Genre[]
  tags: string[]
  /** ... and the genres and tags that speak against it. */
  never: string[]
}

export const moodTraits: Record<DiscoverMood, MoodTraits> = {
  cozy: { moods: ['relaxing', 'hopeful'], genres: ['cozy_fantasy', 'feelgood'], tags: [], never: [...dark, 'satire'] },
  tense: { moods: ['tense', 'dark'], genres: ['thriller', 'horror'], tags: [], never: [] },
  tearjerker: { moods: ['sad', 'emotional'], genres: [], tags: sad, never: ['horror', 'nonfiction', 'humour'] },
  romantic: {
    moods: ['romantic'], genres: ['romance', 'romantasy', 'dark_romance'], tags: [], never: ['thriller', 'horror'],
  },
  mysterious: { moods: ['mysterious'], genres: ['crime'], tags: [], never: ['nonfiction', 'biography'] },
  light: { moods: ['lighthearted', 'funny'], genres: ['feelgood'], tags: ['humour', 'comedy'], never: dark },
}

export const seasonGenres: Record<Season, Genre[]> = {
  winter: ['cozy_fantasy', 'classics', 'crime'],
  spring: ['romance', 'feelgood', 'poetry'],
  summer: ['feelgood', 'thriller', 'young_adult'],
  autumn: ['horror', 'fantasy', 'historical'],
}

/** Words that mostly mean something else: "fall in love", "a été publié", "una lente". */
const ambiguous = ['fall', 'été', 'lente', 'lato']

/** The last ones are subjects of books, which belong to one season as well: nobody is told of Christmas in spring. */
export const seasonKeywords = (season: Season) => [
  ...seasonWords[season].filter(word => !ambiguous.includes(word)), ...season === 'winter' ? ['christmas', 'snowed_in'] : [],
]

export const share = <T>(a: readonly T[], b: readonly T[]) => a.some(item => b.includes(item))

/** By what readers named; where nobody has named a mood, by what the work is like. */
export function fitsMood(mood: DiscoverMood, { moods: named, genres, tags }: MoodFacts): boolean {
  const wanted = moodTraits[mood]
  if (named.length) return share(named, wanted.moods)
  return (share(genres, wanted.genres) || share(tags, wanted.tags)) && !share([...genres, ...tags], wanted.never)
}

type MoodFacts = Pick<Candidate, 'moods' | 'genres' | 'tags'>

/** By the seasons that it names; where it names none, by genre. */
export const fitsSeason = ({ seasons, genres }: Pick<Candidate, 'seasons' | 'genres'>, season: Season): boolean =>
  seasons.length ? seasons.includes(season) : share(genres, seasonGenres[season])

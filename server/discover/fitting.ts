import { seasons, type DiscoverMood, type Genre, type Mood, type Season } from '@contract/keys'
import { seasonWords } from '../challenges/titles'
import type { Candidate } from './pool'

export const moodsOf: Record<DiscoverMood, { moods: Mood[], genres: Genre[] }> = {
  cozy: { moods: ['relaxing', 'hopeful'], genres: ['cozy_fantasy', 'feelgood'] },
  tense: { moods: ['tense', 'dark'], genres: ['thriller', 'horror'] },
  tearjerker: { moods: ['sad', 'emotional'], genres: ['literary'] },
  romantic: { moods: ['romantic'], genres: ['romance', 'romantasy', 'dark_romance'] },
  mysterious: { moods: ['mysterious'], genres: ['crime'] },
  light: { moods: ['lighthearted', 'funny'], genres: ['feelgood', 'graphic_novel'] },
}

export const seasonGenres: Record<Season, Genre[]> = {
  winter: ['cozy_fantasy', 'classics', 'crime'],
  spring: ['romance', 'feelgood', 'poetry'],
  summer: ['feelgood', 'thriller', 'young_adult'],
  autumn: ['horror', 'fantasy', 'historical'],
}

/** Words that mostly mean something else: "fall in love", "a été publié", "una lente". */
const ambiguous = ['fall', 'été', 'lente', 'lato']

export const seasonNames = (season: Season) => seasonWords[season].filter(word => !ambiguous.includes(word))

/** Subjects that belong to one season: nobody is told of Christmas in spring. */
const seasonTags: Record<Season, string[]> = {
  winter: ['winter', 'christmas', 'snowed_in'],
  spring: ['spring'],
  summer: ['summer'],
  autumn: ['autumn'],
}

export const share = <T>(a: readonly T[], b: readonly T[]) => a.some(item => b.includes(item))

/** By what readers named; where nobody has named a mood, by genre. */
export function fitsMood(mood: DiscoverMood, named: readonly Mood[], genres: readonly Genre[]): boolean {
  return named.length ? share(named, moodsOf[mood].moods) : share(genres, moodsOf[mood].genres)
}

/** By what names the season; else by genre, unless its subjects are those of another season. */
export function fitsSeason(work: Pick<Candidate, 'seasons' | 'genres' | 'tags'>, season: Season): boolean {
  const { genres, tags } = work
  const isOfAnother = seasons.some(other => other !== season && share(tags, seasonTags[other]))
  return work.seasons.includes(season) || (!isOfAnother && share(genres, seasonGenres[season]))
}

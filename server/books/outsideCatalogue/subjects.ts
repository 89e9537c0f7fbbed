import { genres, type Genre } from '@contract/keys'

// Subjects of the outside catalogue that belong to each genre.
const genrePatterns: Record<Genre, RegExp> = {
  romance: /\bromance\b|\blove stories\b/,
  romantasy: /\bromantasy\b|\b(paranormal|fantasy) romance\b|\bromance, (paranormal|fantasy)\b/,
  dark_romance: /\bdark romance\b/,
  fantasy: /\bfantasy\b(?! football)/,
  cozy_fantasy: /\bcozy fantasy\b/,
  young_adult: /\byoung adult\b|\bteen(age)? fiction\b/,
  new_adult: /\bnew adult\b/,
  thriller: /\bthrillers?\b|\bsuspense\b|\bspy stories\b|\bespionage\b/,
  crime: /\bcrime (fiction|novels?)\b|\bdetective\b|\bmystery\b|\bmurder, fiction\b|\bpolice procedural\b/,
  horror: /\bhorror\b|\bghost stories\b/,
  scifi: /\bscience[ -]fiction\b|\bsci-?fi\b|\bdystopia/,
  historical: /\bhistorical fiction\b|\bfiction, historical\b/,
  classics: /\bclassics?\b|\bclassic literature\b|\benglish literature\b/,
  literary: /\bliterary\b|\bpsychological fiction\b/,
  feelgood: /\bfeel-?good\b|\bhumorous (fiction|stories)\b|\bchick lit\b/,
  nonfiction: /\bnon-?fiction\b|\bself-help\b|\bpopular science\b|\bphilosophy\b|\beconomics\b|\bessays\b/,
  biography: /\b(auto)?biograph(y|ies)\b|\bmemoirs?\b/,
  poetry: /\bpoetry\b|\bpoems\b/,
  graphic_novel: /\bgraphic novels?\b|\bcomic books\b|\bcomics\b|\bmanga\b/,
}

// Genres that are ignored for fiction, since a novel may have subjects such as "philosophy" or "biography".
const nonfictionGenres: Genre[] = ['nonfiction', 'biography']

export function genresOf(subjects: string[]): Genre[] {
  const texts = subjects.map(subject => subject.toLowerCase())
  const isFiction = texts.some(text => /\bfiction\b/.test(text) && !/\bnon-?fiction\b/.test(text))
  return genres.filter(genre => {
    const contradictsFiction = isFiction && nonfictionGenres.includes(genre)
    return !contradictsFiction && texts.some(text => genrePatterns[genre].test(text))
  })
}

/** Tags that other parts of Ruvo use, with the subjects that mean the same. */
const commonTags = [
  { tag: 'short_stories', pattern: /\bshort stories\b/i },
  { tag: 'humour', pattern: /(?<!\bblack )\bhumou?r(ous)?\b|\bcomed(y|ies)\b/i },
  { tag: 'grief', pattern: /\b(grief|bereavement|terminally ill)\b/i },
  { tag: 'war', pattern: /(?<!\bstar )\bwars?\b|\bholocaust\b/i },
]

const [maxTags, maxTagLength] = [20, 40]

/** Converts subjects to tags, with the common tags first. */
export function tagsOf(subjects: string[]): string[] {
  const matchingTags = commonTags
    .filter(({ pattern }) => subjects.some(subject => pattern.test(subject)))
    .map(({ tag }) => tag)
  const otherTags = subjects
    // Subjects such as `nyt:fiction=2011-05-08` are meant for machines.
    .filter(subject => !/[:=]/.test(subject) && subject.length <= maxTagLength)
    .map(subject => subject.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '_').replace(/^_|_$/g, ''))
    .filter(Boolean)
  return [...new Set([...matchingTags, ...otherTags])].slice(0, maxTags)
}

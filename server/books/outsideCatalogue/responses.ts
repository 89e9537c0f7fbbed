import { z } from 'zod'
import { isbnForms, isValidIsbn } from '@contract/isbn'
import { locales } from '@contract/keys'
import type { Titles } from '../../db/schema'
import { languageOfIsbn } from '../shownTitle'
import { truncateName, type WorkFacts } from '../works'
import { genresOf, tagsOf } from './subjects'

// Schemas for the responses of the outside catalogue. Volunteers enter its data, so a field with an unexpected type
// counts as missing and doesn't invalidate the rest.

const textList = z.array(z.string()).catch([])
const requiredText = z.string().trim().min(1)
const optionalText = requiredText.optional().catch(undefined)
const optionalCount = z.int().min(1).max(100_000).optional().catch(undefined)
const optionalYear = z.int().min(-10_000).max(2100).optional().catch(undefined)
/** The id of a cover. Removed ones are -1. */
const optionalCover = z.int().min(1).optional().catch(undefined)
const existingCovers = z.array(z.int()).catch([]).transform(ids => ids.filter(id => id > 0))

function validItems<T>(item: z.ZodType<T>) {
  return z.array(z.unknown()).transform(items => items.flatMap(value => item.safeParse(value).data ?? []))
}

const searchResultEdition = z.object({ title: optionalText, language: textList })

const searchResult = z.object({
  key: z.string().startsWith('/works/'),
  title: requiredText.transform(truncateName).pipe(requiredText),
  author_name: textList.transform(names => names.map(truncateName)),
  author_key: textList,
  first_publish_year: optionalYear,
  number_of_pages_median: optionalCount,
  isbn: textList,
  language: textList,
  subject: textList,
  cover_i: optionalCover,
  /** The edition that matches the request best: by ISBN, else by the reader's language. */
  editions: z.object({ docs: validItems(searchResultEdition) }).transform(({ docs }) => docs).catch([]),
})

export const workSearchResponse = z.object({ docs: validItems(searchResult) })
/** The names of the fields of `searchResult`, which a search has to request. */
export const searchFields = [
  ...Object.keys(searchResult.shape), ...Object.keys(searchResultEdition.shape).map(name => `editions.${name}`),
].join(',')

const textObject = z.object({ value: requiredText }).transform(({ value }) => value)

export const workResponse = z.object({
  description: z.union([requiredText, textObject]).optional().catch(undefined),
  subjects: textList,
})

const editionRecord = z.object({
  key: z.string(),
  title: optionalText,
  isbn_13: textList,
  isbn_10: textList,
  publishers: textList,
  languages: z.array(z.object({ key: z.string() })).catch([]),
  publish_date: optionalText,
  number_of_pages: optionalCount,
  covers: existingCovers,
})

export const editionsResponse = z.object({ entries: validItems(editionRecord) })

export const authorResponse = z.object({ birth_date: optionalText, death_date: optionalText })

const languageCodes: Record<string, string> = {
  eng: 'en', dut: 'nl', ger: 'de', fre: 'fr', spa: 'es', por: 'pt', pol: 'pl',
  ita: 'it', swe: 'sv', dan: 'da', nor: 'no', fin: 'fi', rus: 'ru', jpn: 'ja', chi: 'zh', kor: 'ko', ara: 'ar', tur: 'tr',
  cze: 'cs', hun: 'hu', gre: 'el', rum: 'ro', ukr: 'uk', cat: 'ca', heb: 'he', lat: 'la',
}

/** Returns the two-letter code of a language, or the same code if there is none. */
const languageOf = (code: string) => languageCodes[code] ?? code

export function hasIsbn({ isbn: resultIsbns }: z.infer<typeof searchResult>, isbn: string): boolean {
  const { isbn13 } = isbnForms(isbn)
  return resultIsbns.some(resultIsbn => isValidIsbn(resultIsbn) && isbnForms(resultIsbn).isbn13 === isbn13)
}

// Some classics have thousands of ISBNs. The searched one and the first of the others are enough to recognise the work.
const maxIsbns = 60

export function factsOfWork(result: z.infer<typeof searchResult>, searchedIsbn?: string): WorkFacts {
  const languageOfSearchedIsbn = (searchedIsbn && languageOfIsbn(searchedIsbn)) || undefined
  const matchingEditions = result.editions.map(({ title, language: [code] }) => ({
    title, language: code ? languageOf(code) : languageOfSearchedIsbn,
  }))
  const searchedEdition = searchedIsbn
    ? [{ isbn: searchedIsbn, language: matchingEditions[0]?.language ?? languageOfSearchedIsbn }]
    : []
  const otherEditions = result.isbn.slice(0, maxIsbns).map(isbn => ({ isbn }))
  return {
    title: result.title,
    titles: titlesOf(matchingEditions),
    otherTitles: [result.title],
    authors: result.author_name.map((name, index) => ({ name, outsideKey: result.author_key[index] })),
    firstPublished: result.first_publish_year,
    pages: result.number_of_pages_median,
    genres: genresOf(result.subject),
    tags: tagsOf(result.subject),
    languages: [...new Set(result.language.map(languageOf))],
    outsideKey: result.key,
    editions: [...searchedEdition, ...otherEditions],
  }
}

/** Returns the title in each language. If the editions differ, it is the most common one. */
export function titlesOf(editions: { title?: string, language?: string | null }[]): Titles {
  return Object.fromEntries(locales.flatMap(locale => {
    const titles = editions
      .filter(({ language }) => language === locale)
      .map(({ title = '' }) => truncateName(withoutBracket(title)))
      .filter(Boolean)
    const countOf = (title: string) => titles.filter(otherTitle => otherTitle === title).length
    const mostCommonOrShortestFirst = (a: string, b: string) => countOf(b) - countOf(a) || a.length - b.length
    const [bestTitle] = titles.sort(mostCommonOrShortestFirst)
    return bestTitle ? [[locale, bestTitle]] : []
  }))
}

/** Removes additions such as "(German Edition)" from the end of a title. */
const withoutBracket = (title: string) => title.replace(/\s*[([][^()[\]]*[)\]]$/, '')

export function factsOfEdition(edition: z.infer<typeof editionRecord>) {
  const [language] = edition.languages
  const [year] = /\b\d{4}\b/.exec(edition.publish_date ?? '') ?? []
  return {
    title: edition.title,
    isbn: edition.isbn_13[0] ?? edition.isbn_10[0],
    publisher: edition.publishers[0],
    language: language && languageOf(language.key.replace('/languages/', '')),
    year: year ? Number(year) : undefined,
    pages: edition.number_of_pages,
    outsideKey: edition.key,
    outsideCoverId: edition.covers[0],
  }
}

import { z } from 'zod'
import { isbnForms, isValidIsbn } from '@contract/isbn'
import { locales } from '@contract/keys'
import type { Titles } from '../../db/schema'
import { languageOfIsbn } from '../shownTitle'
import { truncateName, type EditionFacts, type WorkFacts } from '../works'
import { genresOf, tagsOf } from './subjects'

// The answers of the outside catalogue, as far as they are used. Volunteers fill it, so a field of an unexpected form
// counts as missing and spoils nothing else.

const texts = z.array(z.string()).catch([])
const words = z.string().trim().min(1)
const text = words.optional().catch(undefined)
const count = z.int().min(1).max(100_000).optional().catch(undefined)
const year = z.int().min(-10_000).max(2100).optional().catch(undefined)
/** Pictures that were removed are numbered -1. */
const cover = z.int().min(1).optional().catch(undefined)
const covers = z.array(z.int()).catch([]).transform(ids => ids.find(id => id > 0))

function known<T>(item: z.ZodType<T>) {
  return z.array(z.unknown()).transform(items => items.flatMap(each => item.safeParse(each).data ?? []))
}

const foundEdition = z.object({ title: text, language: texts })

const foundWork = z.object({
  key: z.string().startsWith('/works/'),
  title: words.transform(truncateName).pipe(words),
  author_name: texts.transform(names => names.map(truncateName)),
  author_key: texts,
  first_publish_year: year,
  number_of_pages_median: count,
  isbn: texts,
  language: texts,
  subject: texts,
  cover_i: cover,
  /** The one that the question fits best: by its number, else by the reader's language. */
  editions: z.object({ docs: known(foundEdition) }).transform(({ docs }) => docs).catch([]),
})

export const workSearchResponse = z.object({ docs: known(foundWork) })
/** The fields that a search asks for: those of `foundWork`. */
export const searchFields = [
  ...Object.keys(foundWork.shape), ...Object.keys(foundEdition.shape).map(name => `editions.${name}`),
].join(',')

export const workResponse = z.object({
  description: z.union([words, z.object({ value: words }).transform(({ value }) => value)]).optional().catch(undefined),
  subjects: texts,
})

const edition = z.object({
  key: z.string(),
  title: text,
  isbn_13: texts,
  isbn_10: texts,
  publishers: texts,
  languages: z.array(z.object({ key: z.string() })).catch([]),
  publish_date: text,
  number_of_pages: count,
  covers,
})

export const editionsResponse = z.object({ entries: known(edition) })

export const authorResponse = z.object({ birth_date: text, death_date: text })

const languageCodes: Record<string, string> = {
  eng: 'en', dut: 'nl', ger: 'de', fre: 'fr', spa: 'es', por: 'pt', pol: 'pl',
  ita: 'it', swe: 'sv', dan: 'da', nor: 'no', fin: 'fi', rus: 'ru', jpn: 'ja', chi: 'zh', kor: 'ko', ara: 'ar', tur: 'tr',
  cze: 'cs', hun: 'hu', gre: 'el', rum: 'ro', ukr: 'uk', cat: 'ca', heb: 'he', lat: 'la',
}

/** The two-letter code where there is one. */
const languageOf = (code: string) => languageCodes[code] ?? code

export function hasIsbn({ isbn: numbers }: z.infer<typeof foundWork>, isbn: string): boolean {
  const { isbn13 } = isbnForms(isbn)
  return numbers.some(number => isValidIsbn(number) && isbnForms(number).isbn13 === isbn13)
}

// Some classics have thousands. The first are enough to know them again, and the one that was asked for stays.
const mostNumbers = 60

export function factsOfWork(found: z.infer<typeof foundWork>, askedIsbn?: string): WorkFacts {
  const group = (askedIsbn && languageOfIsbn(askedIsbn)) || undefined
  const editions = found.editions.map(({ title, language: [code] }) => ({
    title, language: code ? languageOf(code) : group,
  }))
  const asked = askedIsbn ? [{ isbn: askedIsbn, language: editions[0]?.language ?? group }] : []
  return {
    title: found.title,
    titles: titlesOf(editions),
    otherTitles: [found.title],
    authors: found.author_name.map((name, at) => ({ name, outsideKey: found.author_key[at] })),
    firstPublished: found.first_publish_year,
    pages: found.number_of_pages_median,
    genres: genresOf(found.subject),
    tags: tagsOf(found.subject),
    languages: [...new Set(found.language.map(languageOf))],
    outsideKey: found.key,
    editions: [...asked, ...found.isbn.slice(0, mostNumbers).map(isbn => ({ isbn }))],
  }
}

/** The titles under which a work has appeared, by language: of several the one that most editions have. */
export function titlesOf(editions: { title?: string, language?: string | null }[]): Titles {
  return Object.fromEntries(locales.flatMap(locale => {
    const all = editions.flatMap(({ title = '', language }) => language === locale ? truncateName(withoutBracket(title)) || [] : [])
    const count = (title: string) => all.filter(other => other === title).length
    const [first] = all.sort((a, b) => count(b) - count(a) || a.length - b.length)
    return first ? [[locale, first]] : []
  }))
}

/** Der Schwarm (German Edition) */
const withoutBracket = (title: string) => title.replace(/\s*[([][^()[\]]*[)\]]$/, '')

export function factsOfEdition(found: z.infer<typeof edition>): EditionFacts & { title?: string, cover?: number } {
  const [language] = found.languages
  const published = /\b\d{4}\b/.exec(found.publish_date ?? '')
  return {
    title: found.title,
    isbn: found.isbn_13[0] ?? found.isbn_10[0],
    publisher: found.publishers[0],
    language: language && languageOf(language.key.replace('/languages/', '')),
    year: published ? Number(published[0]) : undefined,
    pages: found.number_of_pages,
    outsideKey: found.key,
    cover: found.covers,
  }
}

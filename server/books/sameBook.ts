import type { Id } from '@contract/records'
import { bookWordPattern, boxSetPattern, volumeNumbers, volumePattern } from './titleWords'

// How a book is known again, whoever tells of it. In doubt it stands twice in the catalogue: it never becomes another.

/** A book as somebody describes it. Titles are written as `normalizeTitle` does, names as `author_key` does. */
export interface BookDescription {
  title: string
  /** In credit order. */
  authors: string[]
  year: number | null
  isbns: string[]
  /** Its series, and its place there. */
  series: string | null
  /** Its key in the outside catalogue, when that one tells of it. */
  outsideKey: string | null
}

export interface CatalogueWork extends Omit<BookDescription, 'series'> {
  id: Id
  /** All titles that it is known by, in any language; `title` is the main one. */
  titles: string[]
  /** Those that readers of a language see. Others may be the names of its series. */
  ownTitles: string[]
  writtenTitle: string
}

type AuthorsAndYear = Pick<BookDescription, 'authors' | 'year'>

/** The works among which a book may be. */
export class WorkIndex {
  /** Found by all that two descriptions of one book have in common. */
  private readonly worksByKey = new Map<string, Set<CatalogueWork>>()

  constructor(works: CatalogueWork[] = []) {
    works.forEach(work => this.add(work))
  }

  add(work: CatalogueWork) {
    const keys = [
      ...outsideKeys(work), ...isbnKeys(work), ...yearKeys(work),
      ...work.titles.flatMap(title => [...titleKeys(title, work), ...surnameKeys(title, work)]),
    ]
    for (const key of keys) this.worksByKey.set(key, (this.worksByKey.get(key) ?? new Set()).add(work))
  }

  /** The work that the book is: by title and author, else by its number. */
  find(book: BookDescription): CatalogueWork | undefined {
    const [sameOutsideKey] = this.withAnyKey(outsideKeys(book))
    if (sameOutsideKey) return sameOutsideKey
    const sameTitle = this.withAnyKey(titleKeys(book.title, book))
    if (sameTitle.length > 1) return withOwnTitle(sameTitle, book.title)
    return sameTitle[0] ?? this.findByIsbn(book)
  }

  /** The only work of its title and year by somebody of one name who may be the same person. */
  findLoosely(book: BookDescription): CatalogueWork | undefined {
    const [work, another] = this.withAnyKey(surnameKeys(book.title, book)).filter(({ authors }) =>
      book.authors.some(name => authors.some(other => mayBeSamePerson(name, other))))
    const hasExactMatch = this.withAnyKey(titleKeys(book.title, book)).length > 0
    return another || hasExactMatch ? undefined : work
  }

  /** What its author has published in the same year. */
  ofSameYear(book: BookDescription): CatalogueWork[] {
    return this.withAnyKey(yearKeys(book))
  }

  private withAnyKey(keys: string[]): CatalogueWork[] {
    return [...new Set(keys.flatMap(key => [...this.worksByKey.get(key) ?? []]))]
  }

  private findByIsbn(book: BookDescription): CatalogueWork | undefined {
    // The outside catalogue has the numbers of boxes and volumes at any work of a series.
    if (book.outsideKey || isCollection(book)) return undefined
    return this.withAnyKey(isbnKeys(book)).find(work =>
      sharesTitleOrAuthor(book, work)
      && !hasLongerTitle(book, work) && !isVolumeOf(book, work) && !isAdaptationOf(book, work))
  }
}

/** Not only their series: The Lord of the Rings is none of its volumes, Los juegos del hambre is the first one. */
function withOwnTitle(works: CatalogueWork[], title: string): CatalogueWork | undefined {
  const sameMainTitle = works.find(work => work.title === title)
  if (sameMainTitle) return sameMainTitle
  const [work, another] = works.filter(({ ownTitles }) => ownTitles.includes(title))
  return another ? undefined : work
}

// Keys have no punctuation, so that no mark can be mistaken for another.
const outsideKeys = ({ outsideKey }: Pick<BookDescription, 'outsideKey'>) => outsideKey ? [outsideKey] : []
const isbnKeys = ({ isbns }: Pick<BookDescription, 'isbns'>) => isbns.map(isbn => `#${isbn}`)

/** The first author is the same, or all of them: an adaptation names its adapter first. */
function titleKeys(title: string, { authors }: AuthorsAndYear): string[] {
  if (!title || !authors.length) return []
  const names = authors.map(normalizeName)
  const sortedNames = [...names].sort().join(', ')
  return [`${title}, ${names[0]}`, `${title}: ${sortedNames}`]
}

function yearKeys(book: AuthorsAndYear): string[] {
  return book.year === null ? [] : titleKeys(`(${book.year})`, book)
}

function surnameKeys(title: string, { authors, year }: AuthorsAndYear): string[] {
  return title && year !== null ? authors.map(name => `${title} (${year}), ${surname(name)}`) : []
}

const numberedVolume = new RegExp(
  `(?<!\\S)((?<book>${bookWordPattern})|${volumePattern}) (?<number>\\d+|${[...volumeNumbers.keys()].join('|')})(?!\\S)`, 'g')

/** A title as `search_key` writes it, with its volume in one form: Heartstopper, Tome 1 is Heartstopper: Volume One. */
export const normalizeTitle = (title: string) => title.replace(numberedVolume, (...match) => {
  const { book, number = '' } = match.at(-1) as Partial<Record<string, string>>
  return `${book ? 'book' : 'volume'} ${volumeNumbers.get(number) ?? Number(number)}`
})

/** What all volumes have before their number; null for a title without one. */
export const titleBeforeVolume = (title: string): string | null => /^(|.*? )(volume|book) \d+(?!\S)/.exec(title)?.[1] ?? null

/** The words of a name may stand in any order, its initials together or apart. */
export function normalizeName(name: string): string {
  return name.replace(/(?<!\S)(\S) (?=\S(?!\S))/g, '$1').split(' ').sort().join(' ')
}

/** With which a name may end, in whatever way it is written: J.K. Linden; Linden, JK */
export const possibleSurnames = (name: string) =>
  [...new Set(`${name} ${normalizeName(name)}`.split(' ').flatMap(word => [word, ...[...word].slice(-1)]))]

const surname = (name: string) => name.slice(name.lastIndexOf(' ') + 1)

/** M. Linden may be Mara Linden, but Jo Linden is somebody else. */
function mayBeSamePerson(name: string, other: string): boolean {
  if (surname(name) !== surname(other)) return false
  const [first = '', otherFirst = ''] = [name, other].map(each => each.slice(0, -surname(each).length).split(' ')[0])
  return first.startsWith(otherFirst) || otherFirst.startsWith(first)
}

/** The title or an author is the same: a number alone may be mistyped. */
function sharesTitleOrAuthor({ title, authors }: BookDescription, work: CatalogueWork): boolean {
  return work.titles.includes(title)
    || authors.some(name => work.authors.some(other =>
      normalizeName(name) === normalizeName(other) || mayBeSamePerson(name, other)))
}

/** #1-3, or called so: a box, and some stories and others. */
const isCollection = ({ title, series }: BookDescription) =>
  volumeRange.test(series ?? '') || collectionTitle.test(title)
const volumeRange = / [1-9]\d* \d+$/
const collectionTitle = new RegExp([
  `\\b(${boxSetPattern}|box(ed)?|tr[iy]log\\w+|collect(ion|ed)|complet\\w+)\\b`,
  '\\b(and other|und andere|en andere|et autres|y otr[ao]s|e outr[ao]s|i inne) ',
].join('|'))

/**
 * Sapiens: A Graphic History; The Hobbit and The Lord of the Rings. Outside, books that share a title are often one
 * work, ... Only the name of its series may stand before it.
 */
function hasLongerTitle({ title, series }: BookDescription, { titles }: CatalogueWork): boolean {
  if (titles.includes(title)) return false
  return titles.some(workTitle => {
    const [before = '', ...after] = ` ${title} `.split(` ${workTitle} `)
    const containsTitle = after.length > 0
    const isAfterSeries = titles.includes(before.trim()) || series?.startsWith(`${before.trim()} `)
    return containsTitle && (after.join('') !== '' || !isAfterSeries)
  })
}

/** ... and so are the volumes of a series. */
function isVolumeOf({ title, series }: BookDescription, { titles }: CatalogueWork): boolean {
  return !titles.includes(title) && titles.some(seriesName => series?.startsWith(`${seriesName} `))
}

function isAdaptationOf({ authors }: BookDescription, work: CatalogueWork): boolean {
  return authors.map(normalizeName).indexOf(normalizeName(work.authors[0] ?? '')) > 0
}

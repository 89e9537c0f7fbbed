import type { Id } from '@contract/records'
import { books, boxSetPattern, volumeNumbers, volumePattern } from './titleWords'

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

type Credited = Pick<BookDescription, 'authors' | 'year'>

/** The works among which a book may be. */
export class WorkIndex {
  /** Found by all that two descriptions of one book have in common. */
  private readonly works = new Map<string, Set<CatalogueWork>>()

  constructor(works: CatalogueWork[] = []) {
    works.forEach(work => this.add(work))
  }

  add(work: CatalogueWork) {
    const marks = [
      ...keyOf(work), ...numbersOf(work), ...byYear(work),
      ...work.titles.flatMap(title => [...byAuthor(title, work), ...bySurname(title, work)]),
    ]
    for (const mark of marks) this.works.set(mark, (this.works.get(mark) ?? new Set()).add(work))
  }

  /** The work that the book is: by title and author, else by its number. */
  find(book: BookDescription): CatalogueWork | undefined {
    const [known] = this.having(keyOf(book))
    const titled = this.having(byAuthor(book.title, book))
    if (titled.length > 1) return known ?? calledSo(titled, book.title)
    return known ?? titled[0] ?? this.numbered(book)
  }

  /** The only work of its title and year by somebody of one name who may be the same person. */
  findLoosely(book: BookDescription): CatalogueWork | undefined {
    const [work, another] = this.having(bySurname(book.title, book)).filter(({ authors }) =>
      book.authors.some(name => authors.some(other => mayBeSame(name, other))))
    return another || this.having(byAuthor(book.title, book)).length ? undefined : work
  }

  /** What its author has published in the same year. */
  ofSameYear(book: BookDescription): CatalogueWork[] {
    return this.having(byYear(book))
  }

  private having(marks: string[]): CatalogueWork[] {
    return [...new Set(marks.flatMap(mark => [...this.works.get(mark) ?? []]))]
  }

  private numbered(book: BookDescription): CatalogueWork | undefined {
    // The outside catalogue has the numbers of boxes and volumes at any work of a series.
    if (book.outsideKey || isCollection(book)) return undefined
    return this.having(numbersOf(book)).find(work =>
      isLike(book, work) && !hasMore(book, work) && !isSeriesOf(book, work) && !isAdapted(book, work))
  }
}

/** Not only their series: The Lord of the Rings is none of its volumes, Los juegos del hambre is the first one. */
function calledSo(works: CatalogueWork[], title: string): CatalogueWork | undefined {
  const [work, another] = works.filter(({ ownTitles }) => ownTitles.includes(title))
  return works.find(each => each.title === title) ?? (another ? undefined : work)
}

// Keys have no punctuation, so that no mark can be mistaken for another.
const keyOf = ({ outsideKey }: Pick<BookDescription, 'outsideKey'>) => outsideKey ? [outsideKey] : []
const numbersOf = ({ isbns }: Pick<BookDescription, 'isbns'>) => isbns.map(isbn => `#${isbn}`)

/** The first author is the same, or all of them: an adaptation names its adapter first. */
function byAuthor(title: string, { authors }: Credited): string[] {
  const names = authors.map(normalizeName)
  return title && names.length ? [`${title}, ${names[0]}`, `${title}: ${names.sort().join(', ')}`] : []
}

function byYear(book: Credited): string[] {
  return book.year === null ? [] : byAuthor(`(${book.year})`, book)
}

function bySurname(title: string, { authors, year }: Credited): string[] {
  return title && year !== null ? authors.map(name => `${title} (${year}), ${surname(name)}`) : []
}

const volume = new RegExp(
  `(?<!\\S)((?<book>${books})|${volumePattern}) (?<number>\\d+|${[...volumeNumbers.keys()].join('|')})(?!\\S)`, 'g')

/** A title as `search_key` writes it, with its volume in one form: Heartstopper, Tome 1 is Heartstopper: Volume One. */
export const normalizeTitle = (title: string) => title.replace(volume, (...match) => {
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
function mayBeSame(name: string, other: string): boolean {
  const [first = '', otherFirst = ''] = [name, other].map(each => each.slice(0, -surname(each).length).split(' ')[0])
  return surname(name) === surname(other) && (first.startsWith(otherFirst) || otherFirst.startsWith(first))
}

/** The title or an author is the same: a number alone may be mistyped. */
function isLike({ title, authors }: BookDescription, work: CatalogueWork): boolean {
  return work.titles.includes(title)
    || authors.some(name => work.authors.some(other =>
      normalizeName(name) === normalizeName(other) || mayBeSame(name, other)))
}

/** #1-3, or called so: a box, and some stories and others. */
const isCollection = ({ title, series }: BookDescription) => / [1-9]\d* \d+$/.test(series ?? '') || collection.test(title)
const collection = new RegExp([
  `\\b(${boxSetPattern}|box(ed)?|tr[iy]log\\w+|collect(ion|ed)|complet\\w+)\\b`,
  '\\b(and other|und andere|en andere|et autres|y otr[ao]s|e outr[ao]s|i inne) ',
].join('|'))

/**
 * Sapiens: A Graphic History; The Hobbit and The Lord of the Rings. Outside, books that share a title are often one
 * work, ... Only the name of its series may stand before it.
 */
function hasMore({ title, series }: BookDescription, { titles }: CatalogueWork): boolean {
  return !titles.includes(title) && titles.some(own => {
    const [before = '', ...after] = ` ${title} `.split(` ${own} `)
    const isSeries = titles.includes(before.trim()) || series?.startsWith(`${before.trim()} `)
    return after.length > 0 && (after.join('') !== '' || !isSeries)
  })
}

/** ... and so are the volumes of a series. */
function isSeriesOf({ title, series }: BookDescription, { titles }: CatalogueWork): boolean {
  return !titles.includes(title) && titles.some(name => series?.startsWith(`${name} `))
}

function isAdapted({ authors }: BookDescription, work: CatalogueWork): boolean {
  return authors.map(normalizeName).indexOf(normalizeName(work.authors[0] ?? '')) > 0
}

import type { Id } from '@contract/records'
import { bookWordPattern, boxSetPattern, volumeNumbers, volumePattern } from './titleWords'

// Recognises books that the catalogue already has. In doubt a book counts as new: duplicates do less harm than mix-ups.

/** A book as its source describes it, with its title normalized by `normalizeTitle` and its authors by `author_key`. */
export interface BookDescription {
  title: string
  /** Authors in credit order. */
  authors: string[]
  year: number | null
  isbns: string[]
  /** The name of the series and the book's number in it. */
  series: string | null
  /** The book's key in the outside catalogue, if the description comes from there. */
  outsideKey: string | null
}

export interface CatalogueWork extends Omit<BookDescription, 'series'> {
  id: Id
  /** All known titles of the work, in any language. `title` is the main one. */
  titles: string[]
  /** The titles that Ruvo shows, one for each language. Other titles may be names of the series. */
  shownTitles: string[]
  writtenTitle: string
}

type AuthorsAndYear = Pick<BookDescription, 'authors' | 'year'>

/** Finds the catalogue work that a book description refers to. */
export class WorkIndex {
  /** The works by each feature that can identify a book, such as an ISBN, or its title with the author. */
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

  /** Finds the work by its key in the outside catalogue, else by title and author, else by ISBN. */
  find(book: BookDescription): CatalogueWork | undefined {
    const [sameOutsideKey] = this.withAnyKey(outsideKeys(book))
    if (sameOutsideKey) return sameOutsideKey
    const sameTitle = this.withAnyKey(titleKeys(book.title, book))
    if (sameTitle.length > 1) return findByShownTitle(sameTitle, book.title)
    return sameTitle[0] ?? this.findByIsbn(book)
  }

  /** Finds the only work with the same title and year whose author may be the same: M. Linden may be Mara Linden. */
  findLoosely(book: BookDescription): CatalogueWork | undefined {
    const [work, another] = this.withAnyKey(surnameKeys(book.title, book)).filter(({ authors }) =>
      book.authors.some(name => authors.some(other => mayBeSamePerson(name, other))))
    const hasExactMatch = this.withAnyKey(titleKeys(book.title, book)).length > 0
    return another || hasExactMatch ? undefined : work
  }

  /** Returns the works that the book's author published in the same year. */
  findBySameAuthorAndYear(book: BookDescription): CatalogueWork[] {
    return this.withAnyKey(yearKeys(book))
  }

  private withAnyKey(keys: string[]): CatalogueWork[] {
    return [...new Set(keys.flatMap(key => [...this.worksByKey.get(key) ?? []]))]
  }

  private findByIsbn(book: BookDescription): CatalogueWork | undefined {
    // The outside catalogue lists ISBNs of box sets and volumes under any work of a series, so they identify none.
    if (book.outsideKey || isCollection(book)) return undefined
    return this.withAnyKey(isbnKeys(book)).find(work =>
      sharesTitleOrAuthor(book, work)
      && !hasLongerTitleThan(book, work) && !isVolumeOf(book, work) && !isAdaptationOf(book, work))
  }
}

/** Finds the work that is shown with this title. Other works may only have it as the title of their series. */
function findByShownTitle(works: CatalogueWork[], title: string): CatalogueWork | undefined {
  const sameMainTitle = works.find(work => work.title === title)
  if (sameMainTitle) return sameMainTitle
  const [work, another] = works.filter(({ shownTitles }) => shownTitles.includes(title))
  return another ? undefined : work
}

// Each kind of key has its own punctuation, so different kinds never match. Normalized titles and names have none.
const outsideKeys = ({ outsideKey }: Pick<BookDescription, 'outsideKey'>) => outsideKey ? [outsideKey] : []
const isbnKeys = ({ isbns }: Pick<BookDescription, 'isbns'>) => isbns.map(isbn => `#${isbn}`)

/** Books match by their first author or by all authors. Adaptations credit the original author, too, but not first. */
function titleKeys(title: string, { authors }: AuthorsAndYear): string[] {
  if (!title || !authors.length) return []
  const names = authors.map(normalizeName)
  const sortedNames = [...names].sort().join(', ')
  return [`${title}, ${names[0]}`, `${title}: ${sortedNames}`]
}

const yearKeys = (book: AuthorsAndYear) => book.year === null ? [] : titleKeys(`(${book.year})`, book)

function surnameKeys(title: string, { authors, year }: AuthorsAndYear): string[] {
  return title && year !== null ? authors.map(name => `${title} (${year}), ${surname(name)}`) : []
}

const numberedVolume = new RegExp(
  `(?<!\\S)((?<book>${bookWordPattern})|${volumePattern}) (?<number>\\d+|${[...volumeNumbers.keys()].join('|')})(?!\\S)`, 'g')

/** Unifies volume numbers in a title from `search_key`: "tome 1" and "volume one" become "volume 1". */
export const normalizeTitle = (title: string) => title.replace(numberedVolume, (...match) => {
  const { book, number = '' } = match.at(-1) as Partial<Record<string, string>>
  return `${book ? 'book' : 'volume'} ${volumeNumbers.get(number) ?? Number(number)}`
})

/** Returns the part of a title before its volume number, or null if it has none. */
export const titleBeforeVolume = (title: string): string | null => /^(|.*? )(volume|book) \d+(?!\S)/.exec(title)?.[1] ?? null

/** Joins the initials of a name and sorts its words, so that "j k linden" and "linden jk" become the same. */
export function normalizeName(name: string): string {
  return name.replace(/(?<!\S)(\S) (?=\S(?!\S))/g, '$1').split(' ').sort().join(' ')
}

/** Returns all words that other spellings of a name may end with: J.K. Linden may also be written Linden, J. K. */
export const possibleSurnames = (name: string) =>
  [...new Set(`${name} ${normalizeName(name)}`.split(' ').flatMap(word => [word, ...[...word].slice(-1)]))]

const surname = (name: string) => name.slice(name.lastIndexOf(' ') + 1)
const firstName = (name: string) => name.slice(0, -surname(name).length).split(' ')[0] ?? ''

/** Whether two names may be the same person: M. Linden may be Mara Linden, but Jo Linden is somebody else. */
function mayBeSamePerson(name: string, other: string): boolean {
  if (surname(name) !== surname(other)) return false
  return firstName(name).startsWith(firstName(other)) || firstName(other).startsWith(firstName(name))
}

/** Whether the book and the work share more than an ISBN, which may be mistyped. */
function sharesTitleOrAuthor({ title, authors }: BookDescription, work: CatalogueWork): boolean {
  return work.titles.includes(title)
    || authors.some(name => work.authors.some(other =>
      normalizeName(name) === normalizeName(other) || mayBeSamePerson(name, other)))
}

/** Whether the book contains several others: its series number is a range such as #1-3, or its title says so. */
const isCollection = ({ title, series }: BookDescription) =>
  volumeRange.test(series ?? '') || collectionTitle.test(title)
const volumeRange = / [1-9]\d* \d+$/
const collectionTitle = new RegExp([
  `\\b(${boxSetPattern}|box(ed)?|tr[iy]log\\w+|collect(ion|ed)|complet\\w+)\\b`,
  '\\b(and other|und andere|en andere|et autres|y otr[ao]s|e outr[ao]s|i inne) ',
].join('|'))

/**
 * Whether the book's title contains the work's title and more, as "Sapiens: A Graphic History" does. Then it is another
 * book, although the outside catalogue often combines the two. Only the name of the series may precede the title.
 */
function hasLongerTitleThan(book: BookDescription, work: CatalogueWork): boolean {
  if (work.titles.includes(book.title)) return false
  const isSeriesName = (text: string) => work.titles.includes(text) || book.series?.startsWith(`${text} `)
  return work.titles.some(workTitle => {
    const start = ` ${book.title} `.indexOf(` ${workTitle} `)
    if (start < 0) return false
    const textBefore = book.title.slice(0, start).trim()
    const textAfter = book.title.slice(start + workTitle.length).trim()
    return textAfter !== '' || !isSeriesName(textBefore)
  })
}

/** Whether the work's title is the book's series. The outside catalogue often combines a series in one work. */
function isVolumeOf({ title, series }: BookDescription, { titles }: CatalogueWork): boolean {
  return !titles.includes(title) && titles.some(seriesName => series?.startsWith(`${seriesName} `))
}

function isAdaptationOf({ authors }: BookDescription, work: CatalogueWork): boolean {
  const originalAuthor = normalizeName(work.authors[0] ?? '')
  const positionInCredits = authors.map(normalizeName).indexOf(originalAuthor)
  return positionInCredits > 0
}

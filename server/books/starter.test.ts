/*
 * Checks the starter catalogue in two stages. The first test parses the files in `starter/`
 * directly and needs no database: it looks for gaps in the data and for listed titles that have no
 * work. The second loads the same files into the test server's database, then compares titles with
 * that catalogue and searches it over HTTP, so its later steps depend on the load at its start.
 */
import { readFile, readdir } from 'node:fs/promises'
import { expect, it } from 'vitest'
import { genres } from '@contract/keys'
import type { SearchResponse } from '@contract/records'
import { useServer } from '../testing'
import { compareWithCatalogue } from './recognise'
import { loadStarterCatalogue, readStarterFile } from './starter'
import series from './starter/series.json' with { type: 'json' }
import widelyRead from './starter/widelyRead.json' with { type: 'json' }

const server = useServer()
/**
 * The slash at the end matters: without it, `new URL(name, folder)` would replace `starter`
 * instead of adding to it.
 */
const folder = new URL('starter/', import.meta.url)

it('the starter catalogue has complete data for at least 50 books of every genre', async () => {
  const files = (await readdir(folder)).filter(name => name.endsWith('.tsv'))
  const texts = await Promise.all(files.map(name => readFile(new URL(name, folder), 'utf8')))
  const works = texts.flatMap(readStarterFile)
  // The parser turns text that is no number into NaN, and drops genres that are not in `genres`.
  // So a row whose only genre is misspelled ends up here with an empty list.
  const incomplete = works.filter(work => !work.title || !work.authors.length || !work.genres?.length
    || !Number.isInteger(work.firstPublished) || !work.pages || !work.languages?.length)
  expect(incomplete).toEqual([])
  expect(works.length).toBeGreaterThan(3500)
  // A work with several genres counts for each of them. A failure lists the genres that fall
  // short.
  expect(genres.filter(genre => works.filter(work => work.genres?.includes(genre)).length < 50)).toEqual([])

  // Compares only the main title and the exact name of an author, so a translated title in the
  // JSON lists would not be found.
  const isInCatalogue = (author: string, title: string) =>
    works.some(work => work.title === title && work.authors.some(({ name }) => name === author))
  const listedTitles = [...Object.entries(series), ...Object.entries(widelyRead)]
  expect(listedTitles.flatMap(([author, titles]) => titles.flat().filter(title => !isInCatalogue(author, title))))
    .toEqual([])
})

// Titles and authors as other services write them. The starter catalogue must have all these books.
const titlesFromOtherServices = [
  'The Hobbit, or There and Back Again / J.R.R. Tolkien', 'Saga, Volume 1 / Brian K. Vaughan',
  'Death Note, Vol. 1 / Tsugumi Ohba', 'One Piece, Volume 1 / Eiichiro Oda', 'Naruto, Vol. 1 / Masashi Kishimoto',
  'Fullmetal Alchemist, Vol. 1 / Hiromu Arakawa', 'Attack on Titan, Vol. 1 / Hajime Isayama',
  'Berserk, Vol. 1 / Kentaro Miura', 'Demon Slayer: Kimetsu no Yaiba, Vol. 1 / Koyoharu Gotouge',
  'The Walking Dead, Vol. 1: Days Gone Bye / Robert Kirkman', 'The Sandman, Vol. 1: Preludes & Nocturnes / Neil Gaiman',
  'Scott Pilgrim, Volume 1: Scott Pilgrim\'s Precious Little Life / Bryan Lee O\'Malley',
  'Persepolis: The Story of a Childhood / Marjane Satrapi', 'Mistborn: The Final Empire / Brandon Sanderson',
  'Schuld und Sühne / Fjodor M. Dostojewski', 'Tödliche Spiele / Suzanne Collins',
  'Wojna i pokój / Lew Tołstoj', 'Misdaad en straf / Fjodor Dostojevski',
  'Don Quijote de la Mancha / Miguel de Cervantes Saavedra', 'De donkere kamer van Damokles / W.F. Hermans',
  'Los juegos del hambre / Suzanne Collins', 'Per Anhalter durch die Galaxis / Douglas Adams',
]

// Texts that readers type, and the titles that must come first.
const searches = [
  ['the witcher', 'Sword of Destiny / The Last Wish'],
  ['mocking bird', 'To Kill a Mockingbird'],
  ['slaughter house five', 'Slaughterhouse-Five'],
  ['50 shades', 'Fifty Shades of Grey'],
  ['3 musketeers', 'The Three Musketeers'],
  ['the lord of the rings', 'The Fellowship of the Ring / The Two Towers'],
  ['dune', 'Dune / Dune Messiah / Children of Dune'],
  ['dostojewski', 'White Nights'],
  ['Tschechow', 'The Seagull / The Cherry Orchard'],
  ['достоевский', 'White Nights'],
] as const

it('loads the starter catalogue only once, and finds its books with their covers', async () => {
  await loadStarterCatalogue(server.db)
  // The second call finds the stored hash of the unchanged files and returns before it opens a
  // transaction.
  await loadStarterCatalogue(server.db)
  const { books, works } = await compareWithCatalogue(server.db, titlesFromOtherServices.map(line => {
    const [title = '', name = ''] = line.split(' / ')
    return { title, authors: [{ name }] }
  }))
  // Results are matched to lines by index, so a failure shows the lines that found no book or no
  // work.
  expect(titlesFromOtherServices.filter((_, index) => !books[index] || !works.find(books[index]))).toEqual([])
  const ada = await server.reader('ada')
  for (const [text, title] of searches) {
    const { results } = await ada.get<SearchResponse>(`/books/search?q=${encodeURIComponent(text)}`)
    // Only as many results as there are expected titles are compared, in order: three for "dune".
    // Later results may be anything.
    expect(results.slice(0, title.split(' / ').length).map(book => book.title).join(' / '), text).toBe(title)
  }
  for (const title of ['Wuthering Heights', 'De woeste hoogte', 'Les Hauts de Hurlevent']) {
    const { results } = await ada.get<SearchResponse>(`/books/search?q=${encodeURIComponent(title.toLowerCase())}`)
    // Exactly one result may come back, titled in the language of the search although all three
    // titles belong to one work.
    expect(results).toMatchObject([{ title, authors: [{ name: 'Emily Brontë' }] }])
    expect((await server.guest.send('GET', results[0]?.coverUrl?.replace('/api', '') ?? '')).status).toBe(200)
  }
}, 60_000)

import { readFile, readdir } from 'node:fs/promises'
import { expect, it } from 'vitest'
import { genres } from '@contract/keys'
import type { SearchResponse } from '@contract/records'
import { useServer } from '../testing'
import { loadStarterCatalogue, readStarterFile } from './starter'

const server = useServer()
const folder = new URL('starter/', import.meta.url)

it('ships with well-described books of every genre', async () => {
  const files = (await readdir(folder)).filter(name => name.endsWith('.tsv'))
  const texts = await Promise.all(files.map(name => readFile(new URL(name, folder), 'utf8')))
  const works = texts.flatMap(readStarterFile)
  const incomplete = works.filter(work => !work.title || !work.authors.length || !work.genres?.length
    || !Number.isInteger(work.firstPublished) || !work.pages || !work.languages?.length)
  expect(incomplete).toEqual([])
  expect(works.length).toBeGreaterThan(3500)
  expect(genres.filter(genre => works.filter(work => work.genres?.includes(genre)).length < 50)).toEqual([])
})

it('is there after the first start, with covers, and is not loaded twice', async () => {
  await loadStarterCatalogue(server.db)
  await loadStarterCatalogue(server.db)
  const ada = await server.reader('ada')
  for (const title of ['wuthering%20heights', 'De%20woeste%20hoogte', 'Les%20Hauts%20de%20Hurlevent']) {
    const { results } = await ada.get<SearchResponse>(`/books/search?q=${title}`)
    expect(results).toMatchObject([{ title: 'Wuthering Heights', authors: [{ name: 'Emily Brontë' }] }])
    expect((await server.guest.send('GET', results[0]?.coverUrl?.replace('/api', '') ?? '')).status).toBe(200)
  }
}, 60_000)

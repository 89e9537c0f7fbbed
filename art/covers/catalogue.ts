// Makes the covers that the starter catalogue brings along, in the sizes in which the server hands them out.
// After a cover has changed, in the root of the project: npx tsx art/covers/catalogue.ts
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { coverWidths } from '../../contract/keys.ts'
import { decode } from '../../server/pictures/decode.ts'
import { preparePicture } from '../../server/pictures/store.ts'

const target = new URL('../../server/books/starter/covers/', import.meta.url)
const books = JSON.parse(await readFile(new URL('books.json', import.meta.url), 'utf8')) as { file: string, invented: boolean }[]
const tints: Record<string, string | null> = {}

await rm(target, { recursive: true, force: true })
for (const width of coverWidths) await mkdir(new URL(`${width}/`, target), { recursive: true })

for (const { file } of books.filter(book => !book.invented)) {
  const picture = await decode(await readFile(new URL(`jpg/${file}`, import.meta.url)))
  if (!picture) throw new Error(`${file} is no picture.`)
  const name = file.replace(/^\d+-|\.jpg$/g, '')
  const { tint, sizes } = await preparePicture(picture, 'cover')
  for (const { width, data } of sizes) await writeFile(new URL(`${width}/${name}.jpg`, target), data)
  tints[name] = tint
}
await writeFile(new URL('tints.json', target), `${JSON.stringify(tints, null, 2)}\n`)

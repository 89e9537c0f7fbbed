// Creates the covers of the starter catalogue, in all sizes that the server offers.
// Run it in the project's root after a cover has changed: npx tsx art/covers/catalogue.ts
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { coverWidths } from '../../contract/keys.ts'
import { decodePicture } from '../../server/pictures/decode.ts'
import { preparePicture } from '../../server/pictures/store.ts'

const catalogueFolder = new URL('../../server/books/starter/covers/', import.meta.url)
const books = JSON.parse(await readFile(new URL('books.json', import.meta.url), 'utf8')) as { file: string, invented: boolean }[]
const tints: Record<string, string | null> = {}

await rm(catalogueFolder, { recursive: true, force: true })
for (const width of coverWidths) await mkdir(new URL(`${width}/`, catalogueFolder), { recursive: true })

for (const { file } of books.filter(book => !book.invented)) {
  const picture = await decodePicture(await readFile(new URL(`jpg/${file}`, import.meta.url)))
  if (!picture) throw new Error(`${file} isn't a picture.`)
  const name = file.replace(/^\d+-|\.jpg$/g, '')
  const { tint, sizes } = await preparePicture(picture, 'cover')
  for (const { width, data } of sizes) await writeFile(new URL(`${width}/${name}.jpg`, catalogueFolder), data)
  tints[name] = tint
}
await writeFile(new URL('tints.json', catalogueFolder), `${JSON.stringify(tints, null, 2)}\n`)

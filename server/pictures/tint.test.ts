/*
 * Runs `mainColour` on cover files from the repository and compares the name of the resulting
 * colour with the expected one. Comparing names leaves room for small changes in the exact colour.
 * The path is relative, so the tests must run in the directory that contains `art`.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { coverColorName } from '@contract/colours'
import { mainColour } from './tint'

// Each colour name occurs for at least two covers, so tuning the calculation for one cover can
// show up as a failure for another.
test.each([
  ['005-dracula', 'black'], ['009-the-time-machine', 'blue'], ['013-the-picture-of-dorian-gray', 'yellow'],
  ['022-middlemarch', 'green'], ['024-mrs-dalloway', 'white'], ['025-the-war-of-the-worlds', 'orange'],
  ['033-a-christmas-carol', 'red'], ['037-the-yellow-wallpaper', 'yellow'], ['053-the-awakening', 'blue'],
  ['069-cheri', 'pink'], ['073-traumnovelle', 'purple'], ['077-die-verwandlung', 'orange'], ['007-alice-in-wonderland', 'white'], ['097-lalka', 'red'],
  ['109-lazarillo-de-tormes', 'purple'], ['125-svejk', 'green'], ['137-bite-the-rose', 'black'],
  ['141-mushroom-lane-post-office', 'green'], ['153-the-wednesday-cake-rebellion', 'pink'],
  ['157-silence-trois-points', 'red'], ['161-the-secret-agent', 'white'],
])('recognises the main colour of the cover %s as %s', async (cover, colour) => {
  expect(coverColorName(await mainColour(await readFile(`art/covers/jpg/${cover}.jpg`)))).toBe(colour)
})

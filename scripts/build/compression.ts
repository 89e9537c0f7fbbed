/*
 * Provides a Vite plugin that puts Brotli and gzip copies next to the text files of a finished
 * build.
 */
import { readFile, readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, gzip } from 'node:zlib'
import type { Plugin } from 'vite'

/**
 * Matches only the last ending, so `app.js.br` is not compressed again.
 */
const compressible = /\.(html|js|css|json|svg)$/
const compressorsByEnding = { br: promisify(brotliCompress), gz: promisify(gzip) }

/** Writes compressed copies of each file, which the server sends to browsers that support them. */
export function compression(): Plugin {
  return {
    name: 'ruvo:compression',
    apply: 'build',
    // Runs once the files are on disk, since it lists and reads them from there.
    async writeBundle({ dir = '' }) {
      const files = (await readdir(dir, { recursive: true })).filter(file => compressible.test(file))
      await Promise.all(files.map(file => compress(join(dir, file))))
    },
  }
}

async function compress(file: string) {
  const content = await readFile(file)
  for (const [ending, compressContent] of Object.entries(compressorsByEnding)) {
    await writeFile(`${file}.${ending}`, await compressContent(content))
  }
}

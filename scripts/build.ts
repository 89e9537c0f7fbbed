// Builds client and server into a folder that the server then runs from: `dist`, unless another is named.
import { rm, writeFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import { build } from 'vite'
import { fingerprint } from './sources.mjs'

const folder = resolve(process.argv[2] ?? 'dist')
const sources = fingerprint()

// Whatever the surroundings say, this is what readers get.
process.env.NODE_ENV = 'production'

await rm(folder, { recursive: true, force: true })
await Promise.all([
  build({ configFile: 'vite.config.ts', logLevel: 'warn', build: { outDir: resolve(folder, 'client') } }),
  build({ configFile: 'vite.server.config.ts', logLevel: 'warn', build: { outDir: folder } }),
])
// By which `npm start` sees that it need not build.
await writeFile(resolve(folder, 'sources'), sources)

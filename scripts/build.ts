// Builds client and server into `dist`, or into the folder given as an argument.
import { rm, writeFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import { build } from 'vite'
import { fingerprint } from './sources.mjs'

const folder = resolve(process.argv[2] ?? 'dist')
const sources = fingerprint()

// Always build for production, whatever the environment says.
process.env.NODE_ENV = 'production'

await rm(folder, { recursive: true, force: true })
await Promise.all([
  build({ configFile: 'vite.config.ts', logLevel: 'warn', build: { outDir: resolve(folder, 'client') } }),
  build({ configFile: 'vite.server.config.ts', logLevel: 'warn', build: { outDir: folder } }),
])
// `npm start` compares this to decide whether it must build.
await writeFile(resolve(folder, 'sources'), sources)

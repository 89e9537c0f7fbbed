import { rm } from 'node:fs/promises'
import { resolve } from 'node:path'
import { build } from 'vite'

/** Builds client and server into a folder that the server then runs from. */
export async function buildInto(folder: string) {
  await rm(folder, { recursive: true, force: true })
  await Promise.all([
    build({ configFile: 'vite.config.ts', logLevel: 'warn', build: { outDir: resolve(folder, 'client') } }),
    build({ configFile: 'vite.server.config.ts', logLevel: 'warn', build: { outDir: resolve(folder) } }),
  ])
}

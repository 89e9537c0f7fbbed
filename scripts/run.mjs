// Runs one of the TypeScript files beside this one: node scripts/run.mjs dev
import { ensurePackages } from './packages.mjs'

ensurePackages()
const { register } = await import('tsx/esm/api')
register()
const [script] = process.argv.splice(2, 1)
await import(`./${script}.ts`)

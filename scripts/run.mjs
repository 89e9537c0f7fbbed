// Runs one of the TypeScript files beside this one: node scripts/run.mjs dev
import { ensurePackages } from './packages.mjs'

ensurePackages()
// An orderly exit, at which each script ends what it has started.
for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit(130))

const { register } = await import('tsx/esm/api')
register()
const [script] = process.argv.splice(2, 1)
await import(`./${script}.ts`)

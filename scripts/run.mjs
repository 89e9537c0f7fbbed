// Runs a TypeScript file of this folder. For example, `node scripts/run.mjs dev` runs `dev.ts`.
import { ensurePackages } from './packages.mjs'

ensurePackages()
// Exit normally, so that the exit handlers of the scripts can stop what they have started.
for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit(130))

const { register } = await import('tsx/esm/api')
register()
const [script] = process.argv.splice(2, 1)
await import(`./${script}.ts`)

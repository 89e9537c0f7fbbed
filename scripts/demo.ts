import { demoPassword } from './demo/people.ts'
import { readers } from './demo/readers/index.ts'
import { keptDemo } from './support/demoData.ts'

console.log('Making the demo readers, for which a first time takes a moment...')
process.env.DATA_DIR = await keptDemo()
// No reader of the demo waits for a network that may not be there.
process.env.CATALOGUE_URL = ''
process.env.CATALOGUE_COVERS_URL = ''
await import('./start.mjs')

console.log(`
Sign in with the password ${demoPassword} as
${readers.map(({ username, name, about }) => `  ${username.padEnd(12)}${name}, ${about}`).join('\n')}
`)

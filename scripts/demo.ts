import { demoPassword } from './demo/people.ts'
import { readers } from './demo/readers/index.ts'
import { playgroundDemoFolder } from './support/demoData.ts'
import { startServer } from './support/server.ts'

console.log('Making the demo readers...')
const { address } = await startServer({
  command: ['scripts/start.mjs'],
  dataDir: await playgroundDemoFolder(),
  // Beside `npm start`, not in its place.
  port: Number(process.env.PORT ?? 3001),
  // The demo waits for no network.
  settings: { CATALOGUE_URL: '', CATALOGUE_COVERS_URL: '' },
  print: text => process.stdout.write(text),
})

const names = readers.map(({ username, name, about }) => `  ${username.padEnd(11)} ${name}, ${about}`)
console.log(`
Sign in at ${address} with the password ${demoPassword} as

${names.join('\n')}
`)

import { demoPassword } from './demo/people.ts'
import { readers } from './demo/readers/index.ts'
import { playgroundDemoFolder } from './support/dataFolders.ts'
import { startServer } from './support/server.ts'

console.log('Creating the demo data...')
const { address } = await startServer({
  nodeArguments: ['scripts/start.mjs'],
  dataDir: await playgroundDemoFolder(),
  // This isn't the port of `npm start`, so that both can run.
  port: Number(process.env.PORT || 3001),
  // The demo doesn't use the network.
  settings: { CATALOGUE_URL: '', CATALOGUE_COVERS_URL: '' },
  print: text => process.stdout.write(text),
})

const names = readers.map(({ username, name, about }) => `  ${username.padEnd(11)} ${name}, ${about}`)
console.log(`
Sign in at ${address} with the password ${demoPassword} as

${names.join('\n')}
`)

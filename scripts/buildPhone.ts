// Builds the client for the phone apps into `dist/native`.
import { build } from 'vite'

process.env.NODE_ENV = 'production'

await build({ configFile: 'vite.config.ts', mode: 'native', logLevel: 'warn' }).catch((error: Error) => {
  console.error(error.message)
  process.exit(1)
})

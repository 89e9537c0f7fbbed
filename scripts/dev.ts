/*
 * Starts the development servers with settings from the environment and prints their address.
 */
import { startDevelopmentServers } from './support/development.ts'

/**
 * With `||`, an empty PORT also becomes 3000 instead of 0.
 */
const { address } = await startDevelopmentServers({
  dataDir: process.env.DATA_DIR || 'data',
  port: Number(process.env.PORT || 3000),
  useShellSettings: true,
  watch: true,
}).catch((error: Error) => {
  console.error(error.message) // Usually `npm start` is already using the port.
  process.exit(1)
})
console.log(`Ruvo runs at ${address} and reloads when you save.`)
console.log(`All components are shown at ${address}/workbench`)

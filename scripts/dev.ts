import { startDevelopment } from './support/development.ts'

const { address } = await startDevelopment({
  dataDir: process.env.DATA_DIR ?? 'data',
  port: Number(process.env.PORT ?? 3000),
  watch: true,
}).catch((error: Error) => {
  console.error(error.message) // Most likely `npm start` has the port.
  process.exit(1)
})
console.log(`Ruvo is at ${address}, and follows every change you save.`)
console.log(`Its parts stand at ${address}/workbench`)

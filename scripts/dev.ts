import { startDevelopment } from './support/development.ts'

const { address, stop } = await startDevelopment({
  dataDir: process.env.DATA_DIR ?? 'data',
  port: Number(process.env.PORT ?? 3000),
  watch: true,
})
console.log(`Ruvo, made new at every change: ${address}\nEvery component by itself: ${address}/workbench`)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void stop().finally(() => process.exit()))
}

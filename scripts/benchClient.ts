import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { chromium, type Page } from 'playwright-core'
import { build, preview } from 'vite'
import { alias, root } from '../vite.config.ts'
import { findChromium } from './support/chromium.ts'
import { workPerFrame, type TraceEvent } from './support/frames.ts'

// How much work a long list makes while it is scrolled.

const limit = 8

const outDir = await mkdtemp(join(tmpdir(), 'ruvo-bench-'))
const settings = { configFile: false, root: join(root, 'client'), logLevel: 'warn' } as const
await build({
  ...settings,
  publicDir: false,
  resolve: { alias },
  plugins: [vue()],
  build: { outDir, emptyOutDir: true, rollupOptions: { input: join(root, 'client/workbench/list/bench.html') } },
})
const server = await preview({ ...settings, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } })
const browser = await chromium.launch({ executablePath: findChromium() })
try {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
  await page.goto(`${server.resolvedUrls?.local[0]}workbench/list/bench.html`)
  const frames = await traceScrolling(page)
  const slowest = Math.max(...frames)
  const average = frames.reduce((sum, work) => sum + work, 0) / frames.length
  console.log(`Scrolling 5,000 rows: ${slowest.toFixed(1)} ms of script and layout in the slowest of ${frames.length} frames`
    + ` (${average.toFixed(1)} ms on average, at most ${limit} ms allowed)`)
  process.exitCode = slowest > limit ? 1 : 0
} finally {
  await Promise.all([browser.close(), server.close(), rm(outDir, { recursive: true, force: true })])
}

async function traceScrolling(page: Page): Promise<number[]> {
  await page.getByTestId('long-list').waitFor()
  const devtools = await page.context().newCDPSession(page)
  const scroll = (pixels: number) => devtools.send('Input.synthesizeScrollGesture', {
    x: 200, y: 500, yDistance: -pixels, speed: 6_000, gestureSourceType: 'mouse',
  })
  // The first rows warm up the compiler.
  await scroll(10_000)
  await browser.startTracing(page, { categories: ['devtools.timeline'] })
  await scroll(30_000)
  await scroll(-15_000)
  const { traceEvents } = JSON.parse(`${await browser.stopTracing()}`) as { traceEvents: TraceEvent[] }
  return workPerFrame(traceEvents)
}

import { chromium, type Browser } from 'playwright-core'
import { findChromium } from './support/chromium.ts'
import { startDevelopment } from './support/development.ts'
import { workPerFrame, type TraceEvent } from './support/frames.ts'
import { preparedData } from './support/preparedData.ts'

// How much work a long list makes while it is scrolled. The client runs from its sources: the product is faster.

const limit = 8

const data = await preparedData({ demo: false })
const [browser, ruvo] = await Promise.all([
  chromium.launch({ executablePath: findChromium() }),
  startDevelopment({ dataDir: data.folder }),
])
try {
  const frames = await traceScrolling(browser, `${ruvo.address}/workbench/list`)
  const slowest = Math.max(...frames)
  const average = frames.reduce((sum, work) => sum + work, 0) / frames.length
  console.log(`Scrolling 5,000 rows: ${slowest.toFixed(1)} ms of script and layout in the slowest of ${frames.length} frames`
    + ` (${average.toFixed(1)} ms on average, at most ${limit} ms allowed)`)
  process.exitCode = slowest > limit ? 1 : 0
} finally {
  await Promise.all([browser.close(), ruvo.stop()])
  await data.discard()
}

async function traceScrolling(browser: Browser, address: string): Promise<number[]> {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
  await page.goto(address)
  await page.getByTestId('long-list').waitFor()
  await page.locator('#l0').waitFor({ state: 'detached' })
  const devtools = await page.context().newCDPSession(page)
  const scroll = (pixels: number) => devtools.send('Input.synthesizeScrollGesture', {
    x: 200, y: 500, yDistance: -pixels, speed: 12_000, gestureSourceType: 'mouse',
  })
  // The first rows warm up the compiler.
  await scroll(10_000)
  await browser.startTracing(page, { categories: ['devtools.timeline'] })
  await scroll(60_000)
  await scroll(-30_000)
  const trace = JSON.parse(`${await browser.stopTracing()}`) as { traceEvents: TraceEvent[] }
  return workPerFrame(trace.traceEvents)
}

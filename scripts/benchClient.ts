/*
 * Runs the client benchmarks one after another in a shared browser, and reports through the exit
 * code whether a limit was exceeded.
 */
import { chromium } from 'playwright-core'
import { measureBookcase } from './benchClient/bookcase.ts'
import { measureScrolling } from './benchClient/scrolling.ts'
import { findChromium } from './support/chromium.ts'

// Measures scrolling a long list, and turning the cases of a large bookcase.

const browser = await chromium.launch({ executablePath: findChromium() })
try {
  const measurements = [...await measureScrolling(browser), ...await measureBookcase(browser)]
  for (const { title, durationMs, maxMs } of measurements) {
    console.log(`${title}: ${durationMs.toFixed(1)} ms, at most ${maxMs} ms allowed`)
  }
  // Setting the code instead of exiting right away lets the browser close first.
  process.exitCode = measurements.some(({ durationMs, maxMs }) => durationMs > maxMs) ? 1 : 0
} finally {
  await browser.close()
}

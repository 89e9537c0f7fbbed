import { chromium } from 'playwright-core'
import { measureBookcase } from './benchClient/bookcase.ts'
import { measureScrolling } from './benchClient/scrolling.ts'
import { findChromium } from './support/chromium.ts'

// Measures scrolling a long list, and turning the cases of a large bookcase.

const browser = await chromium.launch({ executablePath: findChromium() })
try {
  const measured = [...await measureScrolling(browser), ...await measureBookcase(browser)]
  for (const { what, milliseconds, allowed } of measured) {
    console.log(`${what}: ${milliseconds.toFixed(1)} ms, at most ${allowed} ms allowed`)
  }
  process.exitCode = measured.some(({ milliseconds, allowed }) => milliseconds > allowed) ? 1 : 0
} finally {
  await browser.close()
}

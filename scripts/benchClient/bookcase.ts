import type { Browser, BrowserContext, Page } from 'playwright-core'
import { createTemporaryData } from '../support/dataFolders.ts'
import { openBrowserContext, waitUntilIdle } from '../support/screenshots.ts'
import { offlineSettings, startServer } from '../support/server.ts'
import { measureSlowestFrame, type Measurement } from './frames.ts'

/** The first turns are slower, since the browser is still compiling the code. */
const warmUpTurnCount = 4
const turnCount = 12
/** Pauses between two turns, for browsing and for searching. */
const pausesMs = { calmly: 1200, quickly: 200 }

/** Measures how soon a bookcase with 5,000 books appears, and how long turning its cases blocks the page. */
export async function measureBookcase(browser: Browser): Promise<Measurement[]> {
  const data = await createTemporaryData({ demo: true })
  const ruvo = await startServer({ nodeArguments: ['scripts/start.mjs'], dataDir: data.folder, settings: offlineSettings })
  const measurements: Measurement[] = []
  try {
    for (const width of [390, 1280]) {
      const reader = { address: ruvo.address, width, lang: 'en', theme: 'basis', as: 'collector' }
      const context = await openBrowserContext(browser, reader, { reducedMotion: 'no-preference' })
      const page = await openBookcase(context)
      measurements.push(
        await measureFirstCase(page),
        await measureTurningCases(page, 'calmly'),
        await measureTurningCases(page, 'quickly'),
      )
      await context.close()
    }
  } finally {
    await ruvo.stop()
    await data.cleanUp()
  }
  return measurements
}

/**
 * Marks the times at which the books are parsed and the first case appears. The measurement starts at parsing, to leave
 * out the time in which Playwright copies the response. Only the books response is longer than 2 MB.
 */
const markLoadingTimes = `
  const { parse } = JSON
  JSON.parse = (text, reviver) => {
    if (text?.length > 2_000_000) performance.mark('response')
    return parse(text, reviver)
  }
  new MutationObserver((_changes, observer) => {
    if (!document.querySelector('.case .book')) return
    performance.mark('first case')
    observer.disconnect()
  }).observe(document, { childList: true, subtree: true })`

async function openBookcase(context: BrowserContext) {
  const page = await context.newPage()
  await page.addInitScript({ content: 'localStorage.setItem("ruvo.shelfPeriod", "all")' })
  await page.addInitScript({ content: markLoadingTimes })
  await delayBooksUntilPlaceholderShows(page)
  await page.goto('/shelf')
  await page.locator('.case .book').first().waitFor()
  await waitUntilIdle(page)
  return page
}

/** Holds back the books until the rest of the page is ready, so that the measurement leaves that out. */
async function delayBooksUntilPlaceholderShows(page: Page) {
  await page.route('**/shelf/books?tab=read', async route => {
    await page.locator('.area [aria-busy]').waitFor()
    await route.continue()
  })
}

async function measureFirstCase(page: Page): Promise<Measurement> {
  const durationMs = await page.evaluate<number>(`performance.measure('wait', 'response', 'first case').duration`)
  return { title: `The first of 5,000 books at ${widthOf(page)}, after the response`, durationMs, maxMs: 100 }
}

const widthOf = (page: Page) => `${page.viewportSize()?.width} px`

async function measureTurningCases(page: Page, pace: keyof typeof pausesMs): Promise<Measurement> {
  const nextButton = await page.getByRole('button', { name: 'Next case' }).boundingBox()
  if (!nextButton) throw new Error('There is no other case to turn to.')
  const turnCases = async (count: number) => {
    for (let turn = 0; turn < count; turn++) {
      await page.mouse.click(nextButton.x + nextButton.width / 2, nextButton.y + nextButton.height / 2)
      await page.waitForTimeout(pausesMs[pace])
    }
  }
  await turnCases(warmUpTurnCount)
  return measureSlowestFrame(page, `Turning ${turnCount} cases ${pace} at ${widthOf(page)}`, () => turnCases(turnCount))
}

import type { Browser, BrowserContext, Page } from 'playwright-core'
import { openBrowserContext, waitUntilIdle } from '../support/screenshots.ts'
import { offlineSettings, startServer } from '../support/server.ts'
import { createTemporaryData } from '../support/temporaryData.ts'
import { measureSlowestFrame, type Measurement } from './frames.ts'

const turns = 12
/** Milliseconds between two turns, for browsing and for searching. */
const paces = { calmly: 1200, quickly: 200 }

/** Measures how soon a bookcase with 5,000 books appears, and how long turning its cases blocks the page. */
export async function measureBookcase(browser: Browser): Promise<Measurement[]> {
  const data = await createTemporaryData({ demo: true })
  const ruvo = await startServer({ command: ['scripts/start.mjs'], dataDir: data.folder, settings: offlineSettings })
  const measured: Measurement[] = []
  try {
    for (const width of [390, 1280]) {
      const reader = await openBrowserContext(browser, ruvo.address, width, { lang: 'en', theme: 'basis', as: 'collector' }, {
        reducedMotion: 'no-preference',
      })
      const page = await openBookcase(reader)
      measured.push(await firstCase(page, width))
      for (const pace of ['calmly', 'quickly'] as const) measured.push(await leafing(browser, page, width, pace))
      await reader.close()
    }
  } finally {
    await ruvo.stop()
    await data.discard()
  }
  return measured
}

/**
 * Opens the bookcase, and holds back its books until the rest of the page is ready. The measurement starts when the
 * response is parsed, to leave out the time in which Playwright copies it.
 */
async function openBookcase(reader: BrowserContext) {
  const page = await reader.newPage()
  await page.addInitScript(`
    localStorage.setItem('ruvo.shelfPeriod', 'all')
    const { parse } = JSON
    JSON.parse = (text, reviver) => {
      // Only the response with all books read is this long.
      if (text?.length > 2_000_000) performance.mark('response')
      return parse(text, reviver)
    }
    new MutationObserver((_changes, observer) => {
      if (!document.querySelector('.case .book')) return
      performance.mark('first case')
      observer.disconnect()
    }).observe(document, { childList: true, subtree: true })
  `)
  await page.route('**/shelf/books?tab=read', async route => {
    await page.locator('.area [aria-busy]').waitFor()
    await route.continue()
  })
  await page.goto('/shelf')
  await page.locator('.case .book').first().waitFor()
  await waitUntilIdle(page)
  return page
}

async function firstCase(page: Page, width: number): Promise<Measurement> {
  const milliseconds = await page.evaluate<number>(`performance.measure('wait', 'response', 'first case').duration`)
  return { what: `The first of 5,000 books at ${width} px, after the answer`, milliseconds, allowed: 100 }
}

async function leafing(browser: Browser, page: Page, width: number, pace: keyof typeof paces): Promise<Measurement> {
  const next = await page.getByRole('button', { name: 'Next case' }).boundingBox()
  if (!next) throw new Error('There is no other case to turn to.')
  const turn = async () => {
    await page.mouse.click(next.x + next.width / 2, next.y + next.height / 2)
    await page.waitForTimeout(paces[pace])
  }
  // The first turns warm up the compiler.
  for (let i = 0; i < 4; i++) await turn()
  return measureSlowestFrame(`Turning ${turns} cases ${pace} at ${width} px`, browser, page, async () => {
    for (let i = 0; i < turns; i++) await turn()
  })
}

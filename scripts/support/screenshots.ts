import { join } from 'node:path'
import type { Browser, BrowserContext, BrowserContextOptions, Page, Request } from 'playwright-core'
import { collectPageErrors } from './pageErrors.ts'

const heights: Record<number, number> = { 390: 844, 820: 1180, 1280: 800 }

/** Password of all demo readers. */
const demoPassword = 'demo-reading'

export interface ScreenshotOptions {
  lang: string
  theme: string
  /** Includes the part of the page that needs scrolling. */
  full: boolean
  /** User name of a demo reader. Without it, the pages are opened as a guest. */
  as?: string
}

export interface PageScreenshots {
  path: string
  /** Screenshots in light and dark. */
  files: string[]
  /** Console errors and failed requests of the page. */
  complaints: string[]
}

/** Opens a browser context with one width, whose pages share the cache and the sign-in. */
export async function openBrowserContext(
  browser: Browser, address: string, width: number, { lang, theme, as }: Omit<ScreenshotOptions, 'full'>, more?: BrowserContextOptions,
) {
  const studio = await browser.newContext({
    baseURL: address,
    viewport: { width, height: heights[width] ?? 900 },
    deviceScaleFactor: width < 700 ? 2 : 1,
    locale: lang,
    reducedMotion: 'reduce',
    ...more,
  })
  if (as) {
    await call(studio, 'POST', '/api/auth/login', { login: as, password: demoPassword })
    await call(studio, 'PATCH', '/api/me/settings', { locale: lang, theme })
  }
  return studio
}

async function call(studio: BrowserContext, method: string, path: string, data: object) {
  const answer = await studio.request.fetch(path, { method, data, headers: { 'X-Ruvo': '1' } })
  if (!answer.ok()) throw new Error(`${method} ${path} was answered with ${answer.status()} ${await answer.text()}`)
}

export async function takeScreenshots(
  studio: BrowserContext, path: string, { theme, full }: ScreenshotOptions, folder: string,
) {
  const page = await studio.newPage()
  const complaints = collectPageErrors(page, 400)
  const name = path.replace(/\W+/g, '-').replace(/^-/, '') || 'start'
  const files: string[] = []

  await page.goto(path)
  await waitUntilIdle(page)
  if (full) await showWhole(page)
  for (const mode of ['light', 'dark']) {
    await page.locator('html').evaluate((root: { dataset: object }, look) => Object.assign(root.dataset, look), { mode, theme })
    const file = join(folder, `${name}-${page.viewportSize()?.width}-${mode}.png`)
    await inTurn(() => page.screenshot({ path: file, animations: 'disabled' }))
    files.push(file)
  }
  await page.close()
  return { path, files, complaints: [...new Set(complaints)] } satisfies PageScreenshots
}

/** Makes the window tall enough to show everything, since pages scroll inside an element. */
async function showWhole(page: Page) {
  const hidden = await page.evaluate<number>(`Math.max(0, ...[...document.querySelectorAll('body *')]
    .filter(part => /auto|scroll/.test(getComputedStyle(part).overflowY))
    .map(part => part.scrollHeight - part.clientHeight))`)
  const { width = 0, height = 0 } = page.viewportSize() ?? {}
  // Chromium repeats parts of the page in taller screenshots.
  await page.setViewportSize({ width, height: Math.min(height + hidden, 4000) })
  await waitUntilIdle(page)
}

let lastTurn: Promise<unknown> = Promise.resolve()

/** Takes one screenshot at a time, since parallel ones can show repeated parts in Chromium. */
function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const turn = lastTurn.then(work)
  lastTurn = turn.catch(() => {})
  return turn
}

/** Waits until the launch screen has gone and there are no pending requests, except for the stream of live events. */
export async function waitUntilIdle(page: Page) {
  const quietTime = 250
  const underWay = new Set<Request>()
  let lastChange = Date.now()
  const finish = (request: Request) => { underWay.delete(request); lastChange = Date.now() }
  page.on('request', request => { if (!request.url().endsWith('/stream')) underWay.add(request) })
  page.on('requestfinished', finish)
  page.on('requestfailed', finish)
  await page.locator('#l0').waitFor({ state: 'detached', timeout: 15_000 }).catch(() => {})
  const giveUp = Date.now() + 10_000
  while (Date.now() < giveUp && (underWay.size > 0 || Date.now() - lastChange < quietTime)) {
    await page.waitForTimeout(50)
  }
  await page.evaluate('document.fonts.ready.then(() => {})')
}

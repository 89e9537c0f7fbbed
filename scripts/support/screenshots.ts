import { join } from 'node:path'
import type { Browser, BrowserContext, BrowserContextOptions, Page, Request } from 'playwright-core'
import { demoPassword } from '../demo/people.ts'
import { collectPageErrors } from './pageErrors.ts'

const heights: Record<number, number> = { 390: 844, 820: 1180, 1280: 800 }

interface ContextOptions {
  address: string
  width: number
  lang: string
  theme: string
  /** User name of a demo reader. Without it, the pages are opened as a guest. */
  as?: string
}

/** Opens a browser context. Its pages have the same width, and share the cache and the sign-in. */
export async function openBrowserContext(
  browser: Browser, { address, width, lang, theme, as }: ContextOptions, playwrightOptions?: BrowserContextOptions,
) {
  const context = await browser.newContext({
    baseURL: address,
    viewport: { width, height: heights[width] ?? 900 },
    deviceScaleFactor: width < 700 ? 2 : 1,
    locale: lang,
    reducedMotion: 'reduce',
    ...playwrightOptions,
  })
  if (as) {
    await sendRequest(context, 'POST', '/api/auth/login', { login: as, password: demoPassword })
    await sendRequest(context, 'PATCH', '/api/me/settings', { locale: lang, theme })
  }
  return context
}

async function sendRequest(context: BrowserContext, method: string, path: string, data: object) {
  const response = await context.request.fetch(path, { method, data, headers: { 'X-Ruvo': '1' } })
  if (!response.ok()) throw new Error(`${method} ${path} returned status ${response.status()}: ${await response.text()}`)
}

export type PageScreenshots = Awaited<ReturnType<typeof takeScreenshots>>

/** Takes screenshots of a page in light and dark. With `full`, they include the part that needs scrolling. */
export async function takeScreenshots(
  context: BrowserContext, path: string, { theme, full, folder }: { theme: string, full: boolean, folder: string },
) {
  const page = await context.newPage()
  const errors = collectPageErrors(page, { minErrorStatus: 400 })
  const name = path.replace(/\W+/g, '-').replace(/^-/, '') || 'start'
  const files: string[] = []

  await page.goto(path)
  await waitUntilIdle(page)
  if (full) await growWindowToPage(page)
  for (const mode of ['light', 'dark']) {
    await page.locator('html')
      .evaluate((root: { dataset: object }, appearance) => Object.assign(root.dataset, appearance), { mode, theme })
    const file = join(folder, `${name}-${page.viewportSize()?.width}-${mode}.png`)
    await afterOtherScreenshots(() => page.screenshot({ path: file, animations: 'disabled' }))
    files.push(file)
  }
  await page.close()
  return { path, files, errors: [...new Set(errors)] }
}

/** Makes the window tall enough to show everything, since pages scroll inside an element. */
async function growWindowToPage(page: Page) {
  const hiddenHeight = await page.evaluate<number>(`Math.max(0, ...[...document.querySelectorAll('body *')]
    .filter(element => /auto|scroll/.test(getComputedStyle(element).overflowY))
    .map(element => element.scrollHeight - element.clientHeight))`)
  const { width = 0, height = 0 } = page.viewportSize() ?? {}
  const maxHeight = 4000 // Chromium repeats parts of the page in taller screenshots.
  await page.setViewportSize({ width, height: Math.min(height + hiddenHeight, maxHeight) })
  await waitUntilIdle(page)
}

let lastScreenshot: Promise<unknown> = Promise.resolve()

/** Takes one screenshot at a time, since parallel ones can show repeated parts in Chromium. */
function afterOtherScreenshots<Result>(takeScreenshot: () => Promise<Result>): Promise<Result> {
  const screenshot = lastScreenshot.then(takeScreenshot)
  lastScreenshot = screenshot.catch(() => {})
  return screenshot
}

/** Waits until the launch screen has gone and there are no pending requests, except for the stream of live events. */
export async function waitUntilIdle(page: Page) {
  const quietMs = 250
  const pendingRequests = new Set<Request>()
  let lastRequestEndedAt = Date.now()
  const handleRequestEnd = (request: Request) => {
    pendingRequests.delete(request)
    lastRequestEndedAt = Date.now()
  }
  page.on('request', request => { if (!request.url().endsWith('/stream')) pendingRequests.add(request) })
  page.on('requestfinished', handleRequestEnd)
  page.on('requestfailed', handleRequestEnd)

  const launchScreen = page.locator('#l0')
  await launchScreen.waitFor({ state: 'detached', timeout: 15_000 }).catch(() => {})
  const deadline = Date.now() + 10_000
  const isBusy = () => pendingRequests.size > 0 || Date.now() - lastRequestEndedAt < quietMs
  while (isBusy() && Date.now() < deadline) await page.waitForTimeout(50)
  await page.evaluate('document.fonts.ready.then(() => {})')
}

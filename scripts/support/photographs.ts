/*
 * Opens pages of the client in Chromium as demo readers or guests and saves a light and a dark
 * picture of each. A caller signs a reader in once with `signIn` and passes the returned session
 * in a `Subject`; `photograph` then opens a context of its own for it. Listeners and the changed
 * answer of `/api/me` are in place before the page loads, so they cover the launch, too.
 */
import { join } from 'node:path'
import type { Browser, BrowserContextOptions, Page, Request } from 'playwright-core'

/**
 * Window heights by width; other widths get 900.
 */
const heights: Record<number, number> = { 390: 844, 820: 1180, 1280: 800 }

/** Every demo reader has it, and nobody else. */
const demoPassword = 'demo-reading'

type Session = BrowserContextOptions['storageState']

export interface Subject {
  path: string
  width: number
  folder: string
  lang: string
  theme: string
  full: boolean
  session?: Session
}

export interface Photograph {
  path: string
  /** The page in light and in dark. */
  files: string[]
  /** What the page said in its console, and the requests that failed. */
  complaints: string[]
}

/**
 * The cookies outlive the closed context in the returned state, so one sign-in can serve many
 * photographs.
 */
export async function signIn(browser: Browser, address: string, login: string): Promise<Session> {
  const context = await browser.newContext({ baseURL: address, extraHTTPHeaders: { 'X-Ruvo': '1' } })
  const answer = await context.request.post('/api/auth/login', { data: { login, password: demoPassword } })
  if (!answer.ok()) throw new Error(`${login} could not sign in: ${answer.status()} ${await answer.text()}`)
  const session = await context.storageState()
  await context.close()
  return session
}

export async function photograph(browser: Browser, address: string, subject: Subject): Promise<Photograph> {
  const { path, width, folder, lang, theme, full, session } = subject
  const context = await browser.newContext({
    baseURL: address,
    viewport: { width, height: heights[width] ?? 900 },
    deviceScaleFactor: width < 700 ? 2 : 1,
    locale: lang,
    reducedMotion: 'reduce',
    storageState: session,
  })
  const page = await context.newPage()
  const complaints = collectComplaints(page)
  // This must come before `goto`, since the client may ask for `/api/me` while it launches.
  await speak(page, lang)

  await page.goto(path)
  await settled(page)
  const files: string[] = []
  for (const mode of ['light', 'dark']) {
    // Changing the data attributes of the loaded page avoids a second visit, so both pictures show
    // the same content.
    await page.locator('html').evaluate((root: { dataset: object }, look) => Object.assign(root.dataset, look), { mode, theme })
    // `/books/12` at width 390 becomes `books-12-390-light.png`. For `/`, nothing is left after
    // the hyphen is removed, so the name begins with `start`.
    const file = join(folder, `${path.replace(/\W+/g, '-').replace(/^-/, '') || 'start'}-${width}-${mode}.png`)
    await page.screenshot({ path: file, fullPage: full, animations: 'disabled' })
    files.push(file)
  }
  await context.close()
  return { path, files, complaints: [...new Set(complaints)] }
}

/** A reader's own language, without changing it for good. */
async function speak(page: Page, locale: string) {
  await page.route('**/api/me', async route => {
    if (route.request().method() !== 'GET') return route.fallback()
    const response = await route.fetch()
    const me = response.ok() ? await response.json() as { settings?: object } | null : null
    // Guests and failed requests have no settings to change, so their answer passes through as it
    // came.
    if (!me?.settings) return route.fulfill({ response })
    await route.fulfill({ response, json: { ...me, settings: { ...me.settings, locale } } })
  })
}

/**
 * The returned array keeps filling while the page is open, so read it after the last picture.
 */
function collectComplaints(page: Page): string[] {
  const complaints: string[] = []
  page.on('console', message => {
    // A failed request speaks for itself below.
    if (message.type() === 'error' && !message.text().startsWith('Failed to load')) complaints.push(message.text())
  })
  page.on('pageerror', fault => complaints.push(fault.stack ?? String(fault)))
  page.on('requestfailed', request => {
    if (request.failure()?.errorText !== 'net::ERR_ABORTED') complaints.push(`${request.url()} failed`)
  })
  page.on('response', response => {
    if (response.status() >= 400) complaints.push(`${response.status()} ${response.request().method()} ${response.url()}`)
  })
  return complaints
}

/** The launch is over, and nothing has been asked for in a while; the stream of live events never ends. */
async function settled(page: Page) {
  const quietTime = 250
  const underWay = new Set<Request>()
  let lastChange = Date.now()
  // The end of a request restarts the quiet time, even if it began before these listeners existed
  // and isn't in the set.
  const finish = (request: Request) => { underWay.delete(request); lastChange = Date.now() }
  page.on('request', request => { if (!request.url().endsWith('/stream')) underWay.add(request) })
  page.on('requestfinished', finish)
  page.on('requestfailed', finish)
  await page.locator('#l0').waitFor({ state: 'detached', timeout: 15_000 }).catch(() => {})
  // The ten seconds begin after the wait for the launch screen, which can take up to 15 seconds
  // and may time out without an error.
  const giveUp = Date.now() + 10_000
  while (Date.now() < giveUp && (underWay.size > 0 || Date.now() - lastChange < quietTime)) {
    await page.waitForTimeout(50)
  }
  // The empty `then` keeps the font set, which isn't plain data, from being sent back as the
  // result.
  await page.evaluate('document.fonts.ready.then(() => {})')
}

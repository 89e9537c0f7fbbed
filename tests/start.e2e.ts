/*
 * Checks how the built app starts and what its server sends. Most of the browser tests put a route
 * in front of certain files to hold, delay or fail them, and then wait until the launch screen #l0
 * is gone. Such routes and listeners must be in place before goto, or the first requests slip past
 * them. The tests of the version and the headers need no browser and use fetch.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { Request } from 'playwright-core'
import { expect } from 'vitest'
import { e2e } from './support/e2e'

e2e('paints the launch screen before any script has loaded', async ({ page }) => {
  let releaseScripts = () => {}
  // A promise runs its function at once, so releaseScripts is the real resolve before any request
  // waits for it.
  const released = new Promise<void>(resolve => { releaseScripts = resolve })
  await page.route('**/assets/*.js', async route => { await released; await route.continue() })

  // The load event can't come while the scripts are held, so goto returns as soon as the
  // navigation is committed.
  await page.goto('/?season=summer', { waitUntil: 'commit' })
  const launchScreen = page.locator('#l0')
  await launchScreen.locator('.season.on[src="/img/zomer.jpg"]').waitFor()
  expect(await launchScreen.locator('.longer').textContent()).toBe('This is taking longer than usual.')
  expect(await launchScreen.locator('.mark').boundingBox()).toMatchObject({ width: 132, height: 132 })
  expect(await page.evaluate(() => performance.getEntriesByName('first-contentful-paint').length)).toBe(1)
  // The app's own element is still empty, so all that was painted came without the scripts.
  expect(await page.locator('#app').innerHTML()).toBe('')

  releaseScripts()
  await launchScreen.waitFor({ state: 'detached' })
  expect(await page.getByTestId('welcome-start').isVisible()).toBe(true)
})

e2e.for<[string, string, number]>([
  ['script', 'start-*.js', 2], // The preload hint and the script's own tag request it.
  ['style sheet', 'start-*.css', 1],
])('starts the app even if the first request for its %s fails', async ([_, file, times], { page }) => {
  // Exactly this many requests fail and the next one passes. For the script both first requests
  // fail, so only a new attempt can start the app.
  await page.route(`**/assets/${file}`, route => route.abort('internetdisconnected'), { times })
  await page.goto('/welcome')
  await page.locator('#l0').waitFor({ state: 'detached' })
  // The height is right only if the style sheet has been applied, too.
  expect(await page.getByTestId('welcome-start').boundingBox()).toMatchObject({ height: 52 })
})

e2e('opens the app only once the texts in the language of the device have loaded', async ({ page }) => {
  await page.addInitScript({ content: 'Object.defineProperty(navigator, "languages", { value: ["de"] })' })
  // The delay gives the app time to open too early. The text is read once, without retrying, so a
  // button without its German text fails the test.
  await page.route('**/assets/de-*.js', async route => { await wait(500); await route.continue() })
  await page.goto('/welcome')
  await page.locator('#l0').waitFor({ state: 'detached' })
  expect(await page.getByTestId('welcome-start').textContent()).toContain('Los geht')
})

e2e('loads less than 120 kB of scripts for a guest', async ({ page }) => {
  const scripts: Request[] = []
  page.on('requestfinished', request => {
    // The English texts are also a .js file, but don't count as a script.
    const isScript = /\/assets\/(?!en-)[^/]+\.js$/.test(request.url())
    if (isScript) scripts.push(request)
  })
  // Waits until the network is quiet, so that scripts loaded later are counted as well.
  await page.goto('/welcome', { waitUntil: 'networkidle' })
  // This is the size as sent over the network, so compression counts in favour of the limit.
  const sizes = await Promise.all(scripts.map(async request => (await request.sizes()).responseBodySize))
  const bytes = sizes.reduce((sum, size) => sum + size, 0)
  expect(bytes).toBeGreaterThan(50_000) // Otherwise the pattern above misses some scripts.
  expect(bytes).toBeLessThan(120_000)
})

e2e('the server reports the contract version that the client expects', async ({ address }) => {
  const response = await fetch(`${address}/api/version`)
  expect(await response.json()).toMatchObject({ contract: 1 })
})

e2e('sends headers that forbid framing, and that hide the address of the page from other sites', async ({ address }) => {
  // The status isn't checked, so the headers must also be there on responses that report an error.
  for (const path of ['/reset-password?token=1', '/favicon.ico', '/api/me', '/api/covers/none.jpg']) {
    const { headers } = await fetch(`${address}${path}`)
    expect([headers.get('X-Frame-Options'), headers.get('Referrer-Policy')], path).toEqual(['SAMEORIGIN', 'same-origin'])
    expect(headers.has('Strict-Transport-Security')).toBe(false)
  }
})

e2e('doesn\'t include the workbench in the built app', async ({ page }) => {
  await page.goto('/workbench')
  await page.waitForURL('/welcome')
})

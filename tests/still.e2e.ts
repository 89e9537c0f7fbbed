/*
 * Measures whether pages stay still when their data replaces the placeholders. Each path opens in
 * its own page, where an injected script records shifts while the API responses are held back and
 * then released. The test expects an empty list for every path.
 */
import type { BrowserContext } from 'playwright-core'
import { expect } from 'vitest'
import { e2e } from './support/e2e'
import { addBook, signUp } from './support/reader'

/** Records layout shifts after the launch screen has gone. */
const recordLayoutShifts = `
  window.layoutShifts = []
  new PerformanceObserver(list => {
    if (document.getElementById('l0')) return
    for (const { value, sources } of list.getEntries()) {
      if (value > .002) layoutShifts.push(value.toFixed(3) + ' ' + (sources[0]?.node?.className ?? ''))
    }
  }).observe({ type: 'layout-shift' })`

/** Returns the layout shifts of a page whose data arrives after it is shown. */
async function layoutShiftsOf(context: BrowserContext, path: string) {
  const page = await context.newPage()
  await page.setViewportSize({ width: 820, height: 1180 })
  await page.addInitScript({ content: recordLayoutShifts })
  let releaseData = () => {}
  const released = new Promise<void>(resolve => { releaseData = resolve })
  // Lets /api/me itself, the version and the social stream through, and holds the rest. The $
  // belongs only to me, so /api/me/privacy would wait.
  await page.route(/\/api\/(?!me$|version|social\/stream)/, async route => { await released; await route.continue() })

  await page.goto(path)
  await page.locator('#l0').waitFor({ state: 'detached' })
  // A placeholder must be seen before the release. Otherwise the count of 0 below could be met
  // before the page had drawn any.
  await page.locator('.skeleton').first().waitFor()
  releaseData()
  await expect.poll(() => page.locator('.skeleton').count()).toBe(0)
  // Leaves time for shifts that follow the last placeholder.
  await page.waitForTimeout(300)
  const layoutShifts = await page.evaluate<string[]>('layoutShifts')
  await page.close()
  return layoutShifts
}

e2e('doesn\'t shift the layout on tablets when data arrives late', async ({ page }) => {
  const call = await signUp(page, 'stillness')
  const { book } = await addBook(call, 'Emma', { status: 'reading' })
  await call('PUT', '/privacy/shelves', { shelf: 'reading', level: 'everyone' })

  const paths = ['/home', '/profile', `/book/${book.id}`, '/settings/shelves-preview']
  // The pages share one context and so the sign-in. Each path stays beside its shifts, so a
  // failure names the page.
  const layoutShifts = await Promise.all(paths.map(async path => [path, await layoutShiftsOf(page.context(), path)]))
  expect(layoutShifts).toEqual(paths.map(path => [path, []]))
})

import { chromium, type Browser, type Page } from 'playwright-core'
import { expect, inject, test } from 'vitest'

let browser: Promise<Browser> | undefined

interface Road {
  /** Where Ruvo answers. */
  address: string
  /** A phone's page. What it complains about in its console fails the road, unless `complaints` is emptied. */
  page: Page
  complaints: string[]
}

/** A way through the running product, as a reader would go it. */
export const road = test.extend<Road>({
  address: async ({}, use) => use(inject('address')),
  complaints: async ({}, use) => use([]),
  page: async ({ address, complaints, task }, use) => {
    browser ??= chromium.connect(inject('browser'))
    const context = await (await browser).newContext({
      baseURL: address,
      viewport: { width: 390, height: 844 },
      locale: 'en-GB',
      reducedMotion: 'reduce',
    })
    const page = await context.newPage()
    page.on('console', message => { if (message.type() === 'error') complaints.push(message.text()) })
    page.on('pageerror', fault => complaints.push(String(fault)))

    await use(page)

    if (task.result?.state === 'fail') {
      await page.screenshot({ path: `shots/failed/${task.name.replace(/\W+/g, '-')}.png` }).catch(() => {})
    }
    await context.close()
    expect(complaints, 'complaints in the console').toEqual([])
  },
})

import { chromium, type Browser, type Page } from 'playwright-core'
import { expect, inject, test } from 'vitest'
import { complaintsOf } from '../../scripts/support/complaints.ts'

let browser: Promise<Browser> | undefined

interface Road {
  /** Where Ruvo answers. */
  address: string
  /** A phone's page. A fault in it fails the road, whatever else the road looks at. */
  page: Page
}

/** A way through the running product, as a reader would go it. */
export const road = test.extend<Road>({
  address: async ({}, use) => use(inject('address')),
  page: async ({ address, task }, use) => {
    browser ??= chromium.connect(inject('browser'))
    const context = await (await browser).newContext({
      baseURL: address,
      viewport: { width: 390, height: 844 },
      locale: 'en-GB',
      reducedMotion: 'reduce',
    })
    context.setDefaultTimeout(15_000)
    const page = await context.newPage()
    // A road may well be refused something; what it must never meet is a fault.
    const complaints = complaintsOf(page, 500)

    await use(page)

    if (task.result?.state === 'fail') {
      await page.screenshot({ path: `shots/failed/${task.name.replace(/\W+/g, '-')}.png` }).catch(() => {})
    }
    await context.close()
    expect(complaints, 'complaints of the page').toEqual([])
  },
})

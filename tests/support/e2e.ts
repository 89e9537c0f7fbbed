import { chromium, type Browser, type Page } from 'playwright-core'
import { expect, inject, test } from 'vitest'
import { collectPageErrors } from '../../scripts/support/pageErrors.ts'

let browser: Promise<Browser> | undefined

interface Fixtures {
  /** Where Ruvo answers. */
  address: string
  /** A phone's page. An error in it fails the test, whatever else the test checks. */
  page: Page
  /** The phone of somebody else. */
  otherPage: Page
}

/** A way through the running product, as a reader would go it. */
export const e2e = test.extend<Fixtures>({
  address: async ({}, use) => use(inject('address')),
  page: async ({ address, task }, use) => usePhone(address, task, '', use),
  otherPage: async ({ address, task }, use) => usePhone(address, task, '-other', use),
})

/** Gives the tests of a file a camera. */
export function connectToCameraBrowser() {
  browser = chromium.connect(inject('camera'))
}

/** Files that run side by side spread over the browsers. */
function connect() {
  const browsers = inject('browsers')
  return chromium.connect(browsers[Number(process.env.VITEST_POOL_ID) % browsers.length] ?? '')
}

type Task = { name: string, result?: { state: string } }

async function usePhone(address: string, task: Task, suffix: string, use: (page: Page) => Promise<void>) {
  browser ??= connect()
  const context = await (await browser).newContext({
    baseURL: address,
    viewport: { width: 390, height: 844 },
    locale: 'en-GB',
    reducedMotion: 'reduce',
  })
  context.setDefaultTimeout(30_000)
  const page = await context.newPage()
  // Requests may be refused in a test, but there must be no unexpected errors.
  const complaints = collectPageErrors(page, 500)

  await use(page)

  if (task.result?.state === 'fail') {
    await page.screenshot({ path: `shots/failed/${task.name.replace(/\W+/g, '-')}${suffix}.png` }).catch(() => {})
  }
  await context.close()
  expect(complaints, 'complaints of the page').toEqual([])
}

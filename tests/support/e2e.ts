import { chromium, type Browser, type Page } from 'playwright-core'
import { expect, inject, test } from 'vitest'
import { collectPageErrors } from '../../scripts/support/pageErrors.ts'

let browser: Promise<Browser> | undefined

interface Fixtures {
  /** Base URL of the server. */
  address: string
  /** A page at the size of a phone. Unexpected errors on it fail the test. */
  page: Page
  /** The page of another reader, who has a separate sign-in session. */
  otherPage: Page
}

/** An end-to-end test in a browser, against the built app. */
export const e2e = test.extend<Fixtures>({
  address: async ({}, use) => use(inject('address')),
  page: async ({ address, task }, use) => runTestOnPhonePage(address, task, '', use),
  otherPage: async ({ address, task }, use) => runTestOnPhonePage(address, task, '-other', use),
})

/** Runs the tests of the calling file in a browser with a camera. */
export function connectToCameraBrowser() {
  browser = chromium.connect(inject('cameraBrowser'))
}

/** Connects to one of the browsers, so that test files that run in parallel are spread over all of them. */
function connectToBrowser() {
  const browsers = inject('browsers')
  return chromium.connect(browsers[Number(process.env.VITEST_POOL_ID) % browsers.length] ?? '')
}

type Task = { name: string, result?: { state: string } }

/** Runs a test with a page at the size of a phone. Afterwards, saves a screenshot if the test has failed. */
async function runTestOnPhonePage(address: string, task: Task, suffix: string, runTest: (page: Page) => Promise<void>) {
  browser ??= connectToBrowser()
  const context = await (await browser).newContext({
    baseURL: address, viewport: { width: 390, height: 844 }, locale: 'en-GB', reducedMotion: 'reduce',
  })
  context.setDefaultTimeout(30_000)
  const page = await context.newPage()
  // Tests may cause responses with a status of 4xx, but no other errors.
  const errors = collectPageErrors(page, { minErrorStatus: 500 })

  await runTest(page) // This doesn't throw if the test fails.

  const hasFailed = task.result?.state === 'fail'
  const screenshotName = `${task.name.replace(/\W+/g, '-')}${suffix}`
  if (hasFailed) await page.screenshot({ path: `shots/failed/${screenshotName}.png` }).catch(() => {})
  await context.close()
  expect(errors, 'unexpected errors on the page').toEqual([])
}

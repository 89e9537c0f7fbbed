import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { availableParallelism, tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { chromium } from 'playwright-core'
import type { TestProject } from 'vitest/node'
import { findChromium, findHeadlessChromium } from '../../scripts/support/chromium.ts'
import { offlineSettings, startServer } from '../../scripts/support/server.ts'
import { createBarcodeVideo } from './barcodeVideo.ts'

declare module 'vitest' {
  interface ProvidedContext {
    address: string
    /** Several browsers, since all pages of a browser share one of its threads. */
    browsers: string[]
    /** The browser whose camera shows a barcode. */
    camera: string
    /** Folder with the emails that were sent. */
    outbox: string
  }
}

/** One built Ruvo with a few browsers for all end-to-end tests; each test signs up its own reader. */
export default async function setUp(project: TestProject) {
  // Inside `dist`, so that the server finds its packages, but apart from a server that `npm start` may be running.
  const product = `dist/e2e-${process.pid}`
  const data = await mkdtemp(join(tmpdir(), 'ruvo-e2e-'))
  const closing: (() => Promise<unknown>)[] = [
    () => rm(product, { recursive: true, force: true }),
    () => rm(data, { recursive: true, force: true }),
  ]
  const tearDown = async () => { for (const close of closing.reverse()) await close() }

  try {
    await promisify(execFile)(process.execPath, ['scripts/run.mjs', 'build', product])
    const server = await startServer({ command: [`${product}/server/main.js`], dataDir: data, settings: offlineSettings })
    closing.push(server.stop)
    const launch = async (executablePath: string, args: string[] = []) => {
      const browser = await chromium.launchServer({ executablePath, args })
      closing.push(() => browser.close())
      return browser.wsEndpoint()
    }
    project.provide('camera', await launch(findChromium(), await createBarcodeVideo(data)))
    const browsers = Array.from({ length: Math.ceil(availableParallelism() / 3) }, () => launch(findHeadlessChromium()))
    project.provide('browsers', await Promise.all(browsers))
    project.provide('address', server.address)
    project.provide('outbox', join(data, 'outbox'))
  } catch (error) {
    await tearDown()
    throw error
  }
  return tearDown
}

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
    cameraBrowser: string
    /** Folder with the emails that were sent. */
    outbox: string
  }
}

/** Builds Ruvo, and starts a server and a few browsers for all end-to-end tests. Each test signs up its own reader. */
export default async function setUp(project: TestProject) {
  // Inside `dist`, so that the server finds its packages, but apart from a server that `npm start` may be running.
  const buildFolder = `dist/e2e-${process.pid}`
  const dataFolder = await mkdtemp(join(tmpdir(), 'ruvo-e2e-'))
  const cleanUps = [buildFolder, dataFolder].map(folder => () => rm(folder, { recursive: true, force: true }))
  const tearDown = async () => { for (const cleanUp of cleanUps.reverse()) await cleanUp() }

  try {
    await promisify(execFile)(process.execPath, ['scripts/run.mjs', 'build', buildFolder])
    const nodeArguments = [`${buildFolder}/server/main.js`]
    const server = await startServer({ nodeArguments, dataDir: dataFolder, settings: offlineSettings })
    cleanUps.push(server.stop)
    const launchBrowserServer = async (executablePath: string, options: string[] = []) => {
      const browser = await chromium.launchServer({ executablePath, args: options })
      cleanUps.push(() => browser.close())
      return browser.wsEndpoint()
    }
    const video = await createBarcodeVideo(dataFolder)
    const cameraOptions = ['--use-fake-device-for-media-stream', `--use-file-for-fake-video-capture=${video}`]
    project.provide('cameraBrowser', await launchBrowserServer(findChromium(), cameraOptions))
    const browserCount = Math.ceil(availableParallelism() / 3)
    const browsers = Array.from({ length: browserCount }, () => launchBrowserServer(findHeadlessChromium()))
    project.provide('browsers', await Promise.all(browsers))
    project.provide('address', server.address)
    project.provide('outbox', join(dataFolder, 'outbox'))
  } catch (error) {
    await tearDown()
    throw error
  }
  return tearDown
}

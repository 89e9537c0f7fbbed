/*
 * Measures the slowest frame while a long list scrolls in Chromium. The list page is built by Vite
 * into a temporary folder and served from this machine, and both the server and the folder are
 * removed afterwards.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import vue from '@vitejs/plugin-vue'
import type { Browser } from 'playwright-core'
import { build, preview } from 'vite'
import { alias, root } from '../../vite.config.ts'
import { measureSlowestFrame, type Measurement } from './frames.ts'

export async function measureScrolling(browser: Browser): Promise<Measurement[]> {
  const listPage = await serveListPage()
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } })
  try {
    await page.goto(listPage.address)
    await page.getByTestId('long-list').waitFor()
    const devtools = await page.context().newCDPSession(page)
    // A negative distance scrolls down, so positive pixels move towards the end of the list.
    const scroll = (pixels: number) => devtools.send('Input.synthesizeScrollGesture', {
      x: 200, y: 500, yDistance: -pixels, speed: 6_000, gestureSourceType: 'mouse',
    })
    await scroll(10_000) // The first rows are slower, since the browser is still compiling the code.
    return [await measureSlowestFrame(page, 'Scrolling 5,000 rows', async () => {
      // After the 10,000 pixels of the warm-up, this goes down to 40,000 and back up to 25,000, if
      // the list is long enough.
      await scroll(30_000)
      await scroll(-15_000)
    })]
  } finally {
    await Promise.all([page.close(), listPage.stop()])
  }
}

async function serveListPage() {
  const outDir = await mkdtemp(join(tmpdir(), 'ruvo-bench-'))
  // No configuration file is loaded, so the build must name the alias and the Vue plugin itself.
  const viteOptions = { configFile: false, root: join(root, 'client'), logLevel: 'warn' } as const
  await build({
    ...viteOptions,
    publicDir: false,
    resolve: { alias },
    plugins: [vue()],
    build: { outDir, emptyOutDir: true, rollupOptions: { input: join(root, 'client/workbench/list/bench.html') } },
  })
  // Port 0 lets the system choose a free port, so the address is known only after the start.
  const server = await preview({ ...viteOptions, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } })
  return {
    address: `${server.resolvedUrls?.local[0]}workbench/list/bench.html`,
    stop: () => Promise.all([server.close(), rm(outDir, { recursive: true, force: true })]),
  }
}

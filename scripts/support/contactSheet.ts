/*
 * Builds an HTML page from screenshot files that are already saved, and takes a picture of that
 * page with the same browser.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Browser } from 'playwright-core'
import type { PageScreenshots } from './screenshots.ts'

/** Combines the screenshots of one width into one picture, each page in light and dark. */
export async function saveContactSheet(browser: Browser, pages: PageScreenshots[], width: number, folder: string) {
  const figures = await Promise.all(pages.map(async ({ path, files }) => {
    // The images are embedded as data, so the page doesn't have to load local files.
    const images = await Promise.all(files.map(async file =>
      `<img width="${width}" src="data:image/png;base64,${await readFile(file, 'base64')}">`))
    return `<figure><figcaption>${path}</figcaption>${images.join('')}</figure>`
  }))
  const pagesPerRow = width < 700 ? 2 : 1
  // The 32 pixels are the side margins of a figure and its two images. At width 390, two figures
  // need 2 * (780 + 32) = 1624 pixels. The height hardly matters, since the full page is captured.
  const page = await browser.newPage({ viewport: { width: pagesPerRow * (2 * width + 32), height: 100 } })
  await page.setContent(`<style>
    body { display: flex; flex-wrap: wrap; margin: 0; background: #888; font: 600 16px/32px system-ui }
    figure { margin: 0 8px 16px }
    figcaption { height: 32px; overflow: hidden }
    img { vertical-align: top; margin-right: 8px }
  </style>${figures.join('')}`)
  const file = join(folder, `${width}.png`)
  await page.screenshot({ path: file, fullPage: true })
  await page.close()
  return file
}

import { mkdir } from 'node:fs/promises'
import { chromium, type Browser } from 'playwright-core'
import sharp from 'sharp'
import { findChromium } from './support/chromium.ts'
import { startDevelopment } from './support/development.ts'
import { openStudio, settled } from './support/photographs.ts'
import { preparedData } from './support/preparedData.ts'

/** What the README shows: a demo reader's evening. */
const pictures = [
  { name: 'home', path: '/home', viewport: { width: 1280, height: 864 } },
  { name: 'bookcase', path: '/shelf', viewport: { width: 390, height: 844 } },
]

const data = preparedData({ demo: true })
const [browser, ruvo] = await Promise.all([
  chromium.launch({ executablePath: findChromium() }),
  startDevelopment({ dataDir: data.then(({ folder }) => folder) }),
])
try {
  await mkdir('docs', { recursive: true })
  for (const picture of pictures) await take(browser, ruvo.address, picture)
} finally {
  await Promise.all([browser.close(), ruvo.stop()])
  await (await data).discard()
}

async function take(browser: Browser, address: string, { name, path, viewport }: typeof pictures[number]) {
  const studio = await openStudio(browser, address, viewport.width, { lang: 'en', theme: 'basis', as: 'demo' }, {
    viewport,
    deviceScaleFactor: 2,
    reducedMotion: 'no-preference',
  })
  await studio.clock.setFixedTime(new Date().setHours(20, 30, 0, 0))
  await studio.addInitScript({ content: 'localStorage.setItem("ruvo.shelfPeriod", "year")' })
  const page = await studio.newPage()
  await page.goto(path)
  await settled(page)
  // By now the reader has seen what was new.
  await page.reload()
  await settled(page)
  await page.waitForTimeout(3000) // For the season to begin.

  const [width, height] = [viewport.width * 2, viewport.height * 2]
  const rounded = Buffer.from(`<svg><rect width="${width}" height="${height}" rx="40"/></svg>`)
  await sharp(await page.screenshot())
    .composite([{ input: rounded, blend: 'dest-in' }])
    .webp({ quality: 84 })
    .toFile(`docs/${name}.webp`)
  await studio.close()
}

import { mkdir } from 'node:fs/promises'
import { chromium, type Browser, type Locator, type Page } from 'playwright-core'
import sharp from 'sharp'
import { findChromium } from './support/chromium.ts'
import { createTemporaryData } from './support/dataFolders.ts'
import { startDevelopmentServers } from './support/development.ts'
import { openBrowserContext, waitUntilIdle } from './support/screenshots.ts'
import { offlineSettings } from './support/server.ts'

interface Picture {
  name: string
  path: string
  viewport: { width: number, height: number }
  /** Changes the page before the screenshot. */
  prepare?: (page: Page) => Promise<void>
}

/** The pictures in the README, both of a demo reader. */
const pictures: Picture[] = [
  { name: 'bookcase', path: '/shelf', viewport: { width: 1280, height: 864 } },
  { name: 'home', path: '/home', viewport: { width: 430, height: 932 }, prepare: keepEffectsOffGreeting },
]

/** Blurs the background of the greeting, because its painted stars look like snow on the words. */
const blurStarsBehindGreeting = `
  .greeting .words { position: relative; isolation: isolate }
  .greeting .words::before {
    content: ""; position: absolute; inset: -16px; z-index: -1; backdrop-filter: blur(12px);
    mask: linear-gradient(#0000, #000 16px calc(100% - 16px), #0000) intersect,
      linear-gradient(90deg, #0000, #000 16px calc(100% - 16px), #0000);
  }`

const data = createTemporaryData({ demo: true })
const [browser, ruvo] = await Promise.all([
  chromium.launch({ executablePath: findChromium() }),
  startDevelopmentServers({ dataDir: data.then(({ folder }) => folder), settings: offlineSettings }),
])
try {
  await mkdir('docs', { recursive: true })
  for (const picture of pictures) await takePicture(browser, ruvo.address, picture)
} finally {
  await Promise.all([browser.close(), ruvo.stop()])
  await (await data).cleanUp()
}

async function takePicture(browser: Browser, address: string, { name, path, viewport, prepare }: Picture) {
  const context = await openBrowserContext(
    browser,
    { address, width: viewport.width, lang: 'en', theme: 'basis', as: 'demo' },
    { viewport, deviceScaleFactor: 2, reducedMotion: 'no-preference' },
  )
  await context.clock.setFixedTime(new Date().setHours(20, 30, 0, 0))
  // Any shorter period has too few books for whole shelves when it has just begun.
  await context.addInitScript({ content: 'localStorage.setItem("ruvo.shelfPeriod", "all")' })
  const page = await context.newPage()
  await page.goto(path)
  await waitUntilIdle(page)
  await page.reload() // Only the first visit announces new badges.
  await waitUntilIdle(page)
  await page.addStyleTag({ content: '.toasts, nav [role="status"] { display: none }' })
  await loadImages(page)
  await prepare?.(page)

  await saveWithRoundedCorners(await page.screenshot(), `docs/${name}.webp`)
  await context.close()
}

async function saveWithRoundedCorners(screenshot: Buffer, file: string) {
  const { width, height } = await sharp(screenshot).metadata()
  const roundedRectangle = Buffer.from(`<svg><rect width="${width}" height="${height}" rx="40"/></svg>`)
  await sharp(screenshot)
    .composite([{ input: roundedRectangle, blend: 'dest-in' }])
    .webp({ quality: 84 })
    .toFile(file)
}

/** Waits until every image is loaded and has faded in, and throws if one is broken. */
async function loadImages(page: Page) {
  await page.evaluate(`Promise.all([...document.images].map(image => {
    image.loading = 'eager'
    return image.decode()
  })).then(() => {})`)
  await page.waitForTimeout(1000)
}

/** Keeps the painted stars and the falling snow off the greeting. */
async function keepEffectsOffGreeting(page: Page) {
  await page.addStyleTag({ content: blurStarsBehindGreeting })
  await pauseSnow(page)
  const greetingBoxes = await Promise.all((await page.locator('.greeting > *').all()).map(boxOf))
  for (const flake of await page.locator('.particle > svg').all()) {
    const flakeBox = await boxOf(flake)
    const isNearGreeting = greetingBoxes.some(greetingBox => areClose(flakeBox, greetingBox))
    if (isNearGreeting) await flake.evaluate((element: { style: { visibility: string } }) => { element.style.visibility = 'hidden' })
  }
}

/** Stops the snow at the same moment in every run. */
async function pauseSnow(page: Page) {
  await page.getByTestId('season-fx').waitFor()
  await page.evaluate(`document.querySelector('[data-testid="season-fx"]').getAnimations({ subtree: true })
    .forEach(animation => {
      animation.pause()
      animation.currentTime = 0
    })`)
}

type Box = NonNullable<Awaited<ReturnType<Locator['boundingBox']>>>

async function boxOf(element: Locator): Promise<Box> {
  const box = await element.boundingBox()
  if (!box) throw new Error(`${element} isn't on the page.`)
  return box
}

function areClose(one: Box, other: Box): boolean {
  const gapX = Math.max(one.x - other.x - other.width, other.x - one.x - one.width)
  const gapY = Math.max(one.y - other.y - other.height, other.y - one.y - one.height)
  const minGap = 16 // Distance in pixels that snowflakes keep from the greeting.
  return Math.max(gapX, gapY) < minGap
}

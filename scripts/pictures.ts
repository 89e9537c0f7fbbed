import { mkdir } from 'node:fs/promises'
import { chromium, type Browser, type Locator, type Page } from 'playwright-core'
import sharp from 'sharp'
import { findChromium } from './support/chromium.ts'
import { startDevelopment } from './support/development.ts'
import { openBrowserContext, waitUntilIdle } from './support/screenshots.ts'
import { createTemporaryData } from './support/temporaryData.ts'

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
  { name: 'home', path: '/home', viewport: { width: 430, height: 932 }, prepare: keepSnowOffGreeting },
]

const hideNotifications = '.toasts, nav [role="status"] { display: none }'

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
  startDevelopment({ dataDir: data.then(({ folder }) => folder) }),
])
try {
  await mkdir('docs', { recursive: true })
  for (const picture of pictures) await takePicture(browser, ruvo.address, picture)
} finally {
  await Promise.all([browser.close(), ruvo.stop()])
  await (await data).discard()
}

async function takePicture(browser: Browser, address: string, { name, path, viewport, prepare }: Picture) {
  const context = await openBrowserContext(browser, address, viewport.width, { lang: 'en', theme: 'basis', as: 'demo' }, {
    viewport,
    deviceScaleFactor: 2,
    reducedMotion: 'no-preference',
  })
  await context.clock.setFixedTime(new Date().setHours(20, 30, 0, 0))
  // Any shorter period has too few books for whole shelves when it has just begun.
  await context.addInitScript({ content: 'localStorage.setItem("ruvo.shelfPeriod", "all")' })
  const page = await context.newPage()
  await page.goto(path)
  await waitUntilIdle(page)
  // The first visit shows new badges, the second one doesn't.
  await page.reload()
  await waitUntilIdle(page)
  await page.addStyleTag({ content: hideNotifications })
  await loadImages(page)
  await prepare?.(page)

  const [width, height] = [viewport.width * 2, viewport.height * 2]
  const roundedCorners = Buffer.from(`<svg><rect width="${width}" height="${height}" rx="40"/></svg>`)
  await sharp(await page.screenshot())
    .composite([{ input: roundedCorners, blend: 'dest-in' }])
    .webp({ quality: 84 })
    .toFile(`docs/${name}.webp`)
  await context.close()
}

/** Waits until every image is loaded and has faded in, and throws if one is broken. */
async function loadImages(page: Page) {
  await page.evaluate(`Promise.all([...document.images].map(image => {
    image.loading = 'eager'
    return image.decode()
  })).then(() => {})`)
  await page.waitForTimeout(1000)
}

/** Stops the snow at the same moment in every run, and hides the flakes that touch the greeting. */
async function keepSnowOffGreeting(page: Page) {
  await page.addStyleTag({ content: blurStarsBehindGreeting })
  await page.getByTestId('season-fx').waitFor()
  await page.evaluate(`document.querySelector('[data-testid="season-fx"]').getAnimations({ subtree: true })
    .forEach(animation => {
      animation.pause()
      animation.currentTime = 0
    })`)

  const greetingBoxes = await Promise.all((await page.locator('.greeting > *').all()).map(boxOf))
  for (const flake of await page.locator('.particle > svg').all()) {
    const flakeBox = await boxOf(flake)
    if (!greetingBoxes.some(box => areClose(flakeBox, box))) continue
    await flake.evaluate((element: { style: { visibility: string } }) => { element.style.visibility = 'hidden' })
  }
}

type Box = NonNullable<Awaited<ReturnType<Locator['boundingBox']>>>

async function boxOf(element: Locator): Promise<Box> {
  const box = await element.boundingBox()
  if (!box) throw new Error(`${element} isn't on the page.`)
  return box
}

const minGap = 16

function areClose(one: Box, other: Box): boolean {
  const gapX = Math.max(one.x - other.x - other.width, other.x - one.x - one.width)
  const gapY = Math.max(one.y - other.y - other.height, other.y - one.y - one.height)
  return Math.max(gapX, gapY) < minGap
}

import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { chromium, type Browser } from 'playwright-core'
import { findChromium } from './support/chromium.ts'
import { contactSheet } from './support/contactSheet.ts'
import { startDevelopment } from './support/development.ts'
import { openBrowserContext, takeScreenshots, type PageScreenshots } from './support/screenshots.ts'
import { createTemporaryData } from './support/temporaryData.ts'

const usage = `npm run shots -- /welcome /kit [options]
  --as <name>       signed in as a demo reader (demo, newcomer, collector); else as a guest
  --lang <code>     en, nl, de, fr, es, pt or pl
  --theme <name>    one of the ten themes
  --width <pixels>  only this width; may be given more than once
  --full            the whole length of the page
  --url <address>   of a Ruvo that runs already, such as that of npm run dev`

const { values: options, positionals: paths } = parseArgs({
  allowPositionals: true,
  options: {
    as: { type: 'string' },
    lang: { type: 'string', default: 'en' },
    theme: { type: 'string', default: 'basis' },
    width: { type: 'string', multiple: true, default: ['390', '820', '1280'] },
    full: { type: 'boolean', default: false },
    url: { type: 'string' },
    help: { type: 'boolean', default: false },
  },
})
if (options.help || paths.length === 0) {
  console.log(usage)
  process.exit(options.help ? 0 : 1)
}

/** Browsers allow six connections to a server, and some pages keep one of them open for live events. */
const atOnce = 3

const folder = join('shots', folderName())
await rm(folder, { recursive: true, force: true })
await mkdir(folder, { recursive: true })

const data = options.url ? undefined : createTemporaryData({ demo: options.as !== undefined })
const [browser, ruvo] = await Promise.all([
  chromium.launch({ executablePath: findChromium() }),
  data && startDevelopment({ dataDir: data.then(({ folder }) => folder) }),
])
try {
  await takeAll(browser, ruvo?.address ?? options.url ?? '')
} finally {
  await Promise.all([browser.close(), ruvo?.stop()])
  await (await data)?.discard()
}

async function takeAll(browser: Browser, address: string) {
  await Promise.all(options.width.map(async width => {
    const studio = await openBrowserContext(browser, address, Number(width), options)
    const photographs: PageScreenshots[] = []
    for (let start = 0; start < paths.length; start += atOnce) {
      photographs.push(...await Promise.all(paths.slice(start, start + atOnce)
        .map(path => takeScreenshots(studio, path, options, folder))))
    }
    const sheet = await contactSheet(browser, photographs, { width: Number(width), folder })
    const complaints = photographs.flatMap(({ path, complaints }) => complaints.map(text => `  ${path}: ${text}`))
    console.log([sheet, ...complaints].join('\n'))
  }))
}

/** Names the folder after the pages and options, so that screenshots of other pages aren't replaced. */
function folderName(): string {
  const parts = [...paths, options.as, options.lang === 'en' ? '' : options.lang, options.theme === 'basis' ? '' : options.theme]
  return parts.filter(Boolean).join(' ').replace(/[^\w-]+/g, '-').replace(/^-/, '').slice(0, 80)
}

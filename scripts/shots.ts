/*
 * Takes screenshots of the given pages in each requested width and combines those of one width
 * into a contact sheet. The options are read first, because they decide the output folder and
 * whether a temporary server is needed. With `--url`, the pages come from a server that runs
 * already, and no data folder is created. Otherwise the server gets a temporary folder, which is
 * cleaned up once the server has stopped.
 */
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { chromium, type Browser } from 'playwright-core'
import { findChromium } from './support/chromium.ts'
import { saveContactSheet } from './support/contactSheet.ts'
import { createTemporaryData } from './support/dataFolders.ts'
import { startDevelopmentServers } from './support/development.ts'
import { openBrowserContext, takeScreenshots, type PageScreenshots } from './support/screenshots.ts'
import { offlineSettings } from './support/server.ts'

const usage = `Usage: npm run shots -- /welcome /kit [options]
  --as <name>       sign in as a demo reader (demo, newcomer, collector); by default, pages are opened as a guest
  --lang <code>     en, nl, de, fr, es, pt or pl
  --theme <name>    one of the ten themes
  --width <pixels>  only this width; may be given more than once
  --full            include the part of the page that needs scrolling
  --url <address>   use a Ruvo that runs already, such as that of npm run dev`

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
// Asking for help is a success, but leaving out the pages is an error, so the exit codes differ.
if (options.help || paths.length === 0) {
  console.log(usage)
  process.exit(options.help ? 0 : 1)
}

/** Browsers allow six connections to a server, and some pages keep one of them open for live events. */
const parallelPages = 3

const folder = join('shots', folderName())
// Pictures of an earlier run with the same folder name are deleted, so that old and new ones don't
// mix.
await rm(folder, { recursive: true, force: true })
await mkdir(folder, { recursive: true })

/**
 * The promise isn't awaited here, so Chromium can start while the data is still being copied. Only
 * `--as` needs demo data, since guests have no reader.
 */
const data = options.url ? undefined : createTemporaryData({ demo: options.as !== undefined })
const [browser, ruvo] = await Promise.all([
  chromium.launch({ executablePath: findChromium() }),
  data && startDevelopmentServers({ dataDir: data.then(({ folder }) => folder), settings: offlineSettings }),
])
try {
  await takeAllScreenshots(browser, ruvo?.address ?? options.url ?? '')
} finally {
  // The server has to stop before the cleanup, which may keep this folder as the template for
  // later runs.
  await Promise.all([browser.close(), ruvo?.stop()])
  await (await data)?.cleanUp()
}

/** Takes screenshots in each width, and prints the path of their contact sheet with the errors of the pages. */
async function takeAllScreenshots(browser: Browser, address: string) {
  await Promise.all(options.width.map(Number).map(async width => {
    const context = await openBrowserContext(browser, { ...options, address, width })
    const takePageScreenshots = (path: string) => takeScreenshots(context, path, { ...options, folder })
    const screenshots: PageScreenshots[] = []
    // Seven paths are opened in groups of 3, 3 and 1, and a group starts when the one before is
    // finished.
    for (let start = 0; start < paths.length; start += parallelPages) {
      const nextPaths = paths.slice(start, start + parallelPages)
      // Promise.all() keeps the order of the paths, so the sheet shows the pages as they were
      // given, whichever is ready first.
      screenshots.push(...await Promise.all(nextPaths.map(takePageScreenshots)))
    }
    const sheetFile = await saveContactSheet(browser, screenshots, width, folder)
    const errors = screenshots.flatMap(({ path, errors }) => errors.map(error => `  ${path}: ${error}`))
    console.log([sheetFile, ...errors].join('\n'))
  }))
}

/** Names the folder after the pages and options, so that screenshots of other pages aren't replaced. */
function folderName(): string {
  // Default values are left out of the name. For example, `/welcome /kit --as demo` becomes
  // `welcome-kit-demo`.
  const lang = options.lang === 'en' ? '' : options.lang
  const theme = options.theme === 'basis' ? '' : options.theme
  const name = [...paths, options.as, lang, theme].filter(Boolean).join(' ')
  return name.replace(/[^\w-]+/g, '-').replace(/^-/, '').slice(0, 80)
}

import { preloadCovers } from '@/core/coverUrls'
import { ignoreApiError } from '@/core/logErrors'
import { isNative } from '@/core/platform'
import { translator } from '@/i18n'
import { router } from '@/router'
import { tabRootPaths } from '@/router/tabs'
import { useShelfStore } from '@/stores/bookcase'
import { useChallengesStore } from '@/stores/challenges'
import { useDiscoverStore } from '@/stores/discover'
import { useLibraryStore } from '@/stores/library'
import { useSocialStore } from '@/stores/social'
import { useStampsStore } from '@/stores/stamps'
import { buildCases } from '@/utils/bookcase/bookcaseCases'
import { caseCoverWidth, caseImageUrl, caseWidthForWindow } from '@/utils/bookcase/bookcaseGeometry'
import { filterByPeriod } from '@/utils/bookcase/shelfPeriods'
import { sortShelfBooks } from '@/utils/bookcase/shelfSorting'
import { seasonImages, seasonOfMonth } from '@/utils/dates/seasons'
import { homePickBooks } from '@/utils/reading/homeBlocks'
import { formatCount } from '@/utils/texts/numbers'
import { loadPage, loadPages } from './loadPages'
import { preloadImage } from './preloadImage'

const homeCoverWidth = 40
const maxCovers = 15

/** Preloads the data and images of the first pages. If something fails, its page loads it again. */
export function preloadFirstScreens() {
  const shelf = useShelfStore()
  shelf.initPeriod()

  return Promise.all([
    // Request the code first, since no page opens without it and browsers limit the number of parallel requests.
    ...[window.location.pathname, ...tabRootPaths].map(loadPage),
    loadHome(),
    useSocialStore().load(),
    loadBookcase(),
    shelf.loadCustom(),
    loadFirstCase(),
    preloadImage(seasonImages[seasonOfMonth(new Date())]),
    ...(isNative() ? loadAllPagesAndData() : []),
    document.fonts.ready,
  ].map(load => load.catch(ignoreApiError)))
}

/** Returns tasks that preload what the reader may open next. */
export function idleTasks(): (() => unknown)[] {
  const shelf = useShelfStore()
  const isLoaded = (key: string) => key === shelf.tab || key in shelf.tabs
  const pageAfterSignOut = '/welcome'
  return [
    // The welcome page must also open if the reader signs out while offline.
    () => loadPage(pageAfterSignOut),
    ...['read', 'reading', 'tbr', 'dnf'].map(key => () => isLoaded(key) || shelf.loadTab(key)),
    () => preloadCaseCovers({ caseIndex: 1, priority: 'low' }),
  ]
}

async function loadHome() {
  const library = useLibraryStore()
  const { reading } = await library.loadHome()
  const { chosen = [], automatic = null } = library.homeBooks ?? {}
  const covers = homePickBooks(reading, chosen, automatic).map(({ book }) => book.coverUrl)
  await preloadCovers(covers, homeCoverWidth)
}

async function loadBookcase() {
  const shelf = useShelfStore()
  await shelf.loadSettings()
  await preloadImage(caseImageUrl(shelf.skin))
}

async function loadFirstCase() {
  const shelf = useShelfStore()
  const loading = Promise.all([shelf.loadSettings(), shelf.loadTab(shelf.tab)])
  // The first call is slow because it creates a number format, so make it while the books are loading.
  formatCount(0, translator.locale.value)
  await loading
  // Let a visible bookcase render first, because sorting thousands of books is slow.
  await new Promise(resolve => { setTimeout(resolve) })
  await preloadCaseCovers({ caseIndex: 0, priority: 'high' })
}

/** Preloads the covers of one case of the current bookcase. */
async function preloadCaseCovers({ caseIndex, priority }: { caseIndex: number, priority: 'high' | 'low' }) {
  const { current: { sort, caseOrder, showDecor }, skin, tab, tabs, period } = useShelfStore()
  const books = tabs[tab] ?? []
  const sortedBooks = sortShelfBooks(books, sort, tab, skin, translator.locale.value)
  const booksInPeriod = filterByPeriod(sortedBooks, tab, period)
  const visibleCase = buildCases(books, booksInPeriod, skin, showDecor, caseOrder, sort)[caseIndex]

  const width = caseCoverWidth(caseWidthForWindow(window.innerWidth, window.innerHeight))
  await preloadCovers(visibleCase?.books.map(({ book }) => book.book.coverUrl) ?? [], width, maxCovers, priority)
}

/** Preloads all pages and the data of some. The phone app contains their code, and has more time for its launch. */
function loadAllPagesAndData(): Promise<unknown>[] {
  const stamps = useStampsStore()
  return [
    loadPages(router.getRoutes()),
    useDiscoverStore().load('', seasonOfMonth(new Date())),
    useChallengesStore().load(),
    stamps.loadMonth(),
    stamps.loadCollection(),
  ]
}

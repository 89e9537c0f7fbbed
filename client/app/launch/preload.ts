import { preloadCovers } from '@/core/coverUrls'
import { ignoreApiError } from '@/core/faults'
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

/** Gets ready what a reader sees first, so that the app opens complete. What fails, its page loads itself. */
export function preloadFirstScreens() {
  const shelf = useShelfStore()
  shelf.initPeriod()

  return Promise.all([
    // Before all else: a browser asks a server for only a few things at a time, and without its code no page opens.
    ...[window.location.pathname, ...tabRootPaths].map(loadPage),
    loadHome(),
    useSocialStore().load(),
    loadBookcase(),
    shelf.loadCustom(),
    loadFirstCase(),
    preloadImage(seasonImages[seasonOfMonth(new Date())]),
    ...(isNative() ? loadAllPages() : []),
    document.fonts.ready,
  ].map(load => load.catch(ignoreApiError)))
}

/** What the reader may look at next. */
export function idleTasks(): (() => unknown)[] {
  const shelf = useShelfStore()
  const loadTab = (key: string) => key === shelf.tab || key in shelf.tabs ? undefined : shelf.loadTab(key)
  return [
    // Whoever signs out without a connection must not be left on their own page.
    () => loadPage('/welcome'),
    ...['read', 'reading', 'tbr', 'dnf'].map(key => () => loadTab(key)),
    () => preloadCaseCovers(1, 'low'),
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
  // The first number takes milliseconds to write: better now than when the books are there.
  formatCount(0, translator.locale.value)
  await loading
  // A bookcase that waits for them on the screen stands first, since thousands take long to sort.
  await new Promise(resolve => { setTimeout(resolve) })
  await preloadCaseCovers(0, 'high')
}

/** The covers of one of the cases through which the reader pages. */
async function preloadCaseCovers(index: number, priority: 'high' | 'low') {
  const { current: { sort, caseOrder, showDecor }, skin, tab, tabs, period } = useShelfStore()
  const books = tabs[tab] ?? []
  const sortedBooks = sortShelfBooks(books, sort, tab, skin, translator.locale.value)
  const booksInPeriod = filterByPeriod(sortedBooks, tab, period)
  const visibleCase = buildCases(books, booksInPeriod, skin, showDecor, caseOrder, sort)[index]

  const width = caseCoverWidth(caseWidthForWindow(window.innerWidth, window.innerHeight))
  await preloadCovers(visibleCase?.books.map(({ book }) => book.book.coverUrl) ?? [], width, maxCovers, priority)
}

/** A phone holds all pages already, and is patient enough at the start to have them all at hand. */
function loadAllPages(): Promise<unknown>[] {
  const stamps = useStampsStore()
  return [
    loadPages(router.getRoutes()),
    useDiscoverStore().load('', seasonOfMonth(new Date())),
    useChallengesStore().load(),
    stamps.loadMonth(),
    stamps.loadCollection(),
  ]
}

/*
 * Turns the bookcase in the store and the options of the share screen into a card that is ready to
 * draw. The address and the store give the starting values once; afterwards, the options are
 * separate refs. Books, settings and options flow through computed values: first the shared cases,
 * then the pages and figures, and finally the card. The card stays null until loading has ended.
 */
import { storeToRefs } from 'pinia'
import { computed, ref, watchEffect } from 'vue'
import { useRoute } from 'vue-router'
import { plateTexts } from '@/components/bookcase/plateTexts'
import { useTranslate } from '@/i18n'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'
import { shelfTotals } from '@/utils/bookcase/bookcaseCases'
import { periodStart } from '@/utils/bookcase/shelfPeriods'
import { firstQueryValue } from '@/utils/browser/query'
import { formatMonth } from '@/utils/dates/dateTexts'
import { capitalizeFirst } from '@/utils/texts/capitals'
import { formatCount } from '@/utils/texts/numbers'
import type { BookcaseCard } from './drawBookcaseCard'
import { casesToShare, imagePeriods, mayAppearInImage, type ImagePeriod } from './sharedCases'

/** Content and options of the share image of the bookcase. */
export function useBookcaseImage() {
  const shelf = useShelfStore()
  const ui = useUiStore()
  const { tabs, current, skin } = storeToRefs(shelf)
  const { t, locale } = useTranslate()
  const { query } = useRoute()
  // Has to run before `shelf.period` is read for the initial period below.
  shelf.initPeriod()

  const tab = firstQueryValue(query.tab) ?? shelf.tab
  // A missing or unreadable number becomes 0, a negative one is raised to 0, and 2.7 becomes 2. An
  // index past the end is handled by `indexInImage`.
  const caseIndex = Math.max(0, Math.floor(Number(firstQueryValue(query.case))) || 0)
  // The bookcase may be set to a period that the image doesn't offer. The quarter is used then.
  const period = ref<ImagePeriod>(imagePeriods.find(key => key === shelf.period) ?? 'quarter')
  const which = ref<'one' | 'all'>('one')
  const layout = ref<'asis' | 'packed'>('asis')

  /** Whether loading the books and settings has ended, successfully or not. The image is drawn only then. */
  const ready = ref(false)
  // Settings that are already in the store aren't loaded again. After an error, `ready` is still
  // set, so the card is built from what is there.
  Promise.all([shelf.settings ?? shelf.loadSettings(), shelf.loadTab(tab)])
    .catch(ui.apiError)
    .finally(() => { ready.value = true })

  const books = computed(() => tabs.value[tab] ?? [])
  /** Whether there is no image, since all books are private. */
  const hasOnlyPrivateBooks = computed(() =>
    ready.value && books.value.length > 0 && !books.value.some(mayAppearInImage))
  const sharedCases = computed(() => casesToShare(books.value, {
    tab,
    period: period.value,
    settings: current.value,
    skin: skin.value,
    locale: locale.value,
    packed: layout.value === 'packed',
  }))
  const caseCount = computed(() => sharedCases.value.cases.length)
  // With a single case there is nothing to choose. The choice stays at one case even if another
  // period brings more cases again.
  watchEffect(() => { if (caseCount.value === 1) which.value = 'one' })

  const label = computed(() => {
    const firstDay = periodStart(period.value) ?? ''
    const [year = '', month] = firstDay.split('-')
    if (period.value === 'month') return capitalizeFirst(formatMonth(firstDay, locale.value), locale.value)
    if (period.value === 'year') return year
    // A quarter that starts in month 04 gives 4 / 3, rounded up to 2.
    return t('kast.shareScreen.quarter', { q: Math.ceil(Number(month) / 3), year })
  })

  const pagesInImage = computed(() => {
    const { cases, indexInImage } = sharedCases.value
    if (which.value === 'all') return cases
    const chosenIndex = indexInImage(caseIndex)
    // A slice gives an empty list instead of an undefined page if there is no case.
    return cases.slice(chosenIndex, chosenIndex + 1)
  })

  /** Figures of all cases, even if the image shows only one, since its label names the whole period. */
  const figures = computed(() => {
    const sharedBooks = sharedCases.value.cases.flatMap(({ books }) => books.map(({ book }) => book))
    const { books, pages, hours } = shelfTotals(sharedBooks)
    return [
      { value: formatCount(books, locale.value), label: t('kast.shareScreen.statBooks', books) },
      { value: formatCount(pages, locale.value), label: t('kast.shareScreen.statPages', pages) },
      { value: formatCount(hours, locale.value), label: t('kast.shareScreen.statHours', hours) },
    ]
  })

  const card = computed<BookcaseCard | null>(() => {
    if (!ready.value) return null
    return {
      skin: skin.value,
      decor: current.value.showDecor,
      display: current.value.display,
      pages: pagesInImage.value,
      plates: plateTexts(pagesInImage.value, { tab, sort: current.value.sort, locale: locale.value, t }),
      label: label.value,
      figures: figures.value,
    }
  })

  // Only a manual order has gaps, so `layout` makes no difference in other orders.
  const isArranged = computed(() => current.value.sort === 'manual')
  return { period, which, layout, isArranged, hasOnlyPrivateBooks, caseCount, skin, card }
}

import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { isSkinId, type SkinId } from '@contract/bookcases'
import type { Id, ShelfLayout, ShelfSettings, UserBook } from '@contract/records'
import type { FlatLayout } from '@contract/shelfLayout'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/faults'
import { dedupeDuringLaunch } from '@/core/launchLoads'
import { shelfPeriods, type ShelfPeriod } from '@/utils/bookcase/shelfPeriods'
import { readStoredText, writeStoredText } from '@/utils/browser/storage'
import { changedElsewhere, readerChanged } from '../events'
import { serverRecord } from '../serverRecord'
import { useShelves } from './shelves'

export const defaultShelfSettings: Readonly<ShelfSettings> = {
  sort: 'date', caseOrder: 'newest', display: 'spines', showStats: true, showDecor: true, skin: 'basis',
}

const periodKey = 'ruvo.shelfPeriod'

function readShelfPeriod(): ShelfPeriod {
  const stored = readStoredText(periodKey)
  return shelfPeriods.find(period => period === stored) ?? 'quarter'
}

/** What stands in the bookcase, and how it is arranged. */
export const useShelfStore = defineStore('shelf', () => {
  const defaults = shallowRef<ShelfSettings>(defaultShelfSettings)
  const { value: settings, ...record } = serverRecord(() => call('GET /shelf/settings'), { defaults })
  const { emptyShelves, invalidateShelves, arrange, ...shelves } = useShelves()
  const period = ref<ShelfPeriod>('quarter')
  const periodLoaded = ref(false)

  const current = computed(() => settings.value ?? defaults.value)
  const skin = computed<SkinId>(() => isSkinId(current.value.skin) ? current.value.skin : 'basis')

  readerChanged.on(() => {
    emptyShelves()
    period.value = 'quarter'
    periodLoaded.value = false
  })

  function initPeriod() {
    if (periodLoaded.value) return
    period.value = readShelfPeriod()
    periodLoaded.value = true
  }

  function setPeriod(newPeriod: ShelfPeriod) {
    period.value = newPeriod
    periodLoaded.value = true
    writeStoredText(periodKey, newPeriod)
  }

  const loadSettings = () => dedupeDuringLaunch('shelf:settings', record.load)
  changedElsewhere.on(() => { if (settings.value) loadSettings().catch(ignoreApiError) })

  const patchSettings = (patch: Partial<ShelfSettings>) =>
    record.change(patch, () => call('PATCH /shelf/settings', { body: patch }))

  /**
   * Stores a move by hand: the book, its target and the whole layout after the move. `before` is the layout that the
   * reader saw, needed when the stored places don't say so already.
   */
  function place(
    key: string, userBookId: Id, target: number, layout: FlatLayout<UserBook>, before?: FlatLayout<UserBook>,
  ) {
    const idsOf = (books: FlatLayout<UserBook>): ShelfLayout => books.map(book => book?.id ?? null)
    const move = { tab: key, userBookId, slot: target }
    const isFirstMove = current.value.sort !== 'manual'
    return arrange(key, idsOf(layout), async () => {
      let savedLayout: ShelfLayout = []
      // The move itself makes the order manual on the server, which has to hear of all such changes one after another.
      await record.change({ sort: 'manual' }, async () => {
        // Another device may have made an order by hand meanwhile, which this one would replace: the book joins it.
        const hasOtherLayout = isFirstMove && (await call('GET /shelf/settings')).sort === 'manual'
        const body = { ...move, ...(before && !hasOtherLayout && { layout: idsOf(before) }) }
        const { layout } = await call('PUT /shelf/place', { body }).finally(invalidateShelves)
        savedLayout = layout
      })
      return savedLayout
    })
  }

  return {
    settings, period, periodLoaded, current, skin, ...shelves,
    initPeriod, setPeriod, loadSettings, patchSettings, place,
  }
})

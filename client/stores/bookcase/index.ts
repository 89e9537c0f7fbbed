import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { isSkinId, type SkinId } from '@contract/bookcases'
import type { Id, ShelfLayout, ShelfSettings, UserBook } from '@contract/records'
import type { FlatLayout } from '@contract/shelfLayout'
import { call } from '@/core/call'
import { dedupeDuringLaunch } from '@/core/launchLoads'
import { ignoreApiError } from '@/core/logErrors'
import { shelfPeriods, type ShelfPeriod } from '@/utils/bookcase/shelfPeriods'
import { readStoredText, writeStoredText } from '@/utils/browser/storage'
import { refetchNeeded, readerChanged } from '../events'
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

/** The books in the bookcase, their arrangement and the bookcase's settings. */
export const useShelfStore = defineStore('shelf', () => {
  const defaults = shallowRef<ShelfSettings>(defaultShelfSettings)
  const { value: settings, ...record } = serverRecord(() => call('GET /shelf/settings'), { defaults })
  const { clearShelves, invalidateShelves, arrange, ...shelves } = useShelves()
  const period = ref<ShelfPeriod>('quarter')
  const periodLoaded = ref(false)

  const current = computed(() => settings.value ?? defaults.value)
  const skin = computed<SkinId>(() => isSkinId(current.value.skin) ? current.value.skin : 'basis')

  readerChanged.on(() => {
    clearShelves()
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
  refetchNeeded.on(() => { if (settings.value) loadSettings().catch(ignoreApiError) })

  const patchSettings = (patch: Partial<ShelfSettings>) =>
    record.change(patch, () => call('PATCH /shelf/settings', { body: patch }))

  /**
   * Moves a book to a slot. `previousLayout` is the layout that the reader saw before, and is only needed if the server
   * doesn't have it yet.
   */
  function place(
    key: string, userBookId: Id, slot: number, newLayout: FlatLayout<UserBook>, previousLayout?: FlatLayout<UserBook>,
  ) {
    const idsOf = (books: FlatLayout<UserBook>): ShelfLayout => books.map(book => book?.id ?? null)
    const isFirstMove = current.value.sort !== 'manual'
    async function sendPlace(): Promise<ShelfLayout> {
      // If another device has saved a manual order in the meantime, add the book to that one instead of replacing it.
      const hasOrderFromOtherDevice = isFirstMove && (await call('GET /shelf/settings')).sort === 'manual'
      const unsavedLayout = previousLayout && !hasOrderFromOtherDevice ? idsOf(previousLayout) : undefined
      const body = { tab: key, userBookId, slot, layout: unsavedLayout }
      const saved = await call('PUT /shelf/place', { body }).finally(invalidateShelves)
      return saved.layout
    }
    return arrange(key, idsOf(newLayout), async () => {
      let savedLayout: ShelfLayout = []
      // The server also sets the order to manual. Use `change()` so that all changes to the order are sent in sequence.
      await record.change({ sort: 'manual' }, async () => { savedLayout = await sendPlace() })
      return savedLayout
    })
  }

  return {
    settings, period, periodLoaded, current, skin, ...shelves,
    initPeriod, setPeriod, loadSettings, patchSettings, place,
  }
})

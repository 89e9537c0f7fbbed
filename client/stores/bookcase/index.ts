import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { isSkinId, type SkinId } from '@contract/bookcases'
import type { Id, ShelfLayout, ShelfSettings, UserBook } from '@contract/records'
import type { FlatLayout } from '@contract/shelfLayout'
import { call } from '@/core/call'
import { ignoreRefusal } from '@/core/faults'
import { freshAnswers } from '@/core/latest'
import { dedupeDuringLaunch } from '@/core/launchLoads'
import { oneByOne } from '@/core/oneByOne'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import { patchOptimistically } from '@/core/patchOptimistically'
import { shelfPeriods, type ShelfPeriod } from '@/utils/bookcase/shelfPeriods'
import { readText, writeText } from '@/utils/browser/storage'
import { changedElsewhere, readerChanged } from '../channel'
import { useShelves } from './shelves'

export const defaultShelfSettings: Readonly<ShelfSettings> = {
  sort: 'date', caseOrder: 'newest', display: 'spines', showStats: true, showDecor: true, skin: 'basis',
}

const periodKey = 'ruvo.shelfPeriod'

export function readShelfPeriod(): ShelfPeriod {
  const stored = readText(periodKey)
  return shelfPeriods.find(period => period === stored) ?? 'quarter'
}

/** What stands in the bookcase, and how it is arranged. */
export const useShelfStore = defineStore('shelf', () => {
  const settings = ref<ShelfSettings | null>(null)
  /** Stands in for them until the server has told them, changes by the reader included. */
  const assumed = ref<ShelfSettings>(defaultShelfSettings)
  const { emptyShelves, outdateShelves, arrange, ...shelves } = useShelves()
  const period = ref<ShelfPeriod>('quarter')
  const periodLoaded = ref(false)

  const current = computed<ShelfSettings>({
    get: () => settings.value ?? assumed.value,
    set: next => { (settings.value ? settings : assumed).value = next },
  })
  const skin = computed<SkinId>(() => isSkinId(current.value.skin) ? current.value.skin : 'basis')

  // The server arranges a tab from what it holds, so it must hear of the changes in their order.
  let inOrder = oneByOne()
  let settingChanges = new OptimisticSequencer<ShelfSettings>()
  const settingLoads = freshAnswers()

  readerChanged.on(() => {
    settings.value = null
    assumed.value = defaultShelfSettings
    emptyShelves()
    period.value = 'quarter'
    periodLoaded.value = false
    inOrder = oneByOne()
    settingChanges = new OptimisticSequencer()
  })

  function initPeriod() {
    if (periodLoaded.value) return
    period.value = readShelfPeriod()
    periodLoaded.value = true
  }

  function setPeriod(chosen: ShelfPeriod) {
    period.value = chosen
    periodLoaded.value = true
    writeText(periodKey, chosen)
  }

  const loadSettings = () => dedupeDuringLaunch('shelf:settings', async () => {
    const answer = await settingLoads.ask(() => call('GET /shelf/settings'))
    return settings.value = settingChanges.refresh(current.value, answer)
  })

  changedElsewhere.on(() => { if (settings.value) loadSettings().catch(ignoreRefusal) })

  async function patchSettings(patch: Partial<ShelfSettings>) {
    await patchOptimistically(settingChanges, current, patch, () =>
      inOrder(() => call('PATCH /shelf/settings', { body: patch }))
        .finally(settingLoads.outdate))
    // The answer has told all of them.
    settings.value ??= assumed.value
  }

  /**
   * Stores a move by hand: the book, its target and the whole layout after the move. `before` is the layout that the
   * reader saw, needed when the stored places don't say so already.
   */
  function place(
    key: string, userBookId: Id, target: number, layout: FlatLayout<UserBook>, before?: FlatLayout<UserBook>,
  ) {
    const idsOf = (books: FlatLayout<UserBook>): ShelfLayout => books.map(book => book?.id ?? null)
    const body = { tab: key, userBookId, slot: target, ...(before && { layout: idsOf(before) }) }
    const send = () => call('PUT /shelf/place', { body })

    // The move itself makes the order manual on the server.
    return patchOptimistically(settingChanges, current, { sort: 'manual' }, () =>
      arrange(key, idsOf(layout), async () => {
        const answer = await inOrder(send).finally(() => {
          settingLoads.outdate()
          outdateShelves()
        })
        return answer.layout
      }))
  }

  return {
    settings, period, periodLoaded, current, skin, ...shelves,
    initPeriod, setPeriod, loadSettings, patchSettings, place,
  }
})

/*
 * Loads the streak and changes its rules or its reminder, showing a change before the server has
 * confirmed it. Both kinds of change go through `send`, which applies the patch to the loaded
 * status, passes the request through a shared queue and reports a failure. Until `load` has
 * succeeded, changes are dropped without a request.
 */
import { computed, ref } from 'vue'
import type { NotificationPrefs, StreakStatus } from '@contract/records'
import { apiRequest } from '@/core/api'
import { oneByOne } from '@/core/oneByOne'
import { OptimisticSequencer } from '@/core/optimisticSequencer'
import { patchOptimistically } from '@/core/patchOptimistically'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'
import { useUiStore } from '@/stores/ui'
import { dayKey } from '@/utils/dates/days'

type StreakRules = Pick<StreakStatus, 'kind' | 'threshold' | 'freezes'>

/** The reader's streak, and what keeps it going. */
export function useStreak() {
  const ui = useUiStore()
  const auth = useAuthStore()
  const library = useLibraryStore()

  const status = ref<StreakStatus | null>(null)
  const failed = ref(false)

  async function load() {
    try {
      status.value = await apiRequest<StreakStatus>(`/streak?today=${dayKey()}`)
    } catch (error) {
      failed.value = true
      ui.apiError(error)
    }
  }

  const shown = computed<Partial<StreakStatus>>({
    get: () => status.value ?? {},
    // Merges the fields into the loaded status, so a patch needs to contain only what changes.
    set: next => { if (status.value) Object.assign(status.value, next) },
  })
  const changes = new OptimisticSequencer<Partial<StreakStatus>>()
  const inOrder = oneByOne()

  async function send(patch: Partial<StreakStatus>, request: () => Promise<Partial<StreakStatus>>) {
    if (!status.value) return
    try {
      // Only the request goes through the queue; the patch is handed over directly and needn't
      // wait for earlier requests.
      await patchOptimistically(changes, shown, patch, () => inOrder(request))
    } catch (error) {
      ui.apiError(error)
    }
  }

  const change = (rule: Partial<StreakRules>) => send(rule, async () => {
    // The day is read when the request runs, not when the reader makes the change.
    const answer = await apiRequest<StreakStatus>('/streak', { method: 'PATCH', body: { ...rule, today: dayKey() } })
    // What makes a day count also decides over today's stamp.
    library.loadHome().catch(() => {})
    return answer
  })

  const remind = (reminderEnabled: boolean) => send({ reminderEnabled }, async () => {
    const prefs = await apiRequest<NotificationPrefs>('/me/notifications', { method: 'PATCH', body: { reminderEnabled } })
    // The settings hold the reminder as well.
    auth.load(true).catch(() => {})
    // The answer has another type than the streak, so only the two fields that belong to both are
    // merged.
    return { reminderEnabled: prefs.reminderEnabled, reminderTime: prefs.reminderTime }
  })

  return { status, failed, load, change, remind }
}

import type { StreakStatus } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'
import { serverRecord } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'
import { dayKey } from '@/utils/dates/days'

type StreakRules = Pick<StreakStatus, 'kind' | 'threshold' | 'freezes'>

/** Streak of the reader and its settings. */
export function useStreak() {
  const ui = useUiStore()
  const auth = useAuthStore()
  const library = useLibraryStore()
  const streak = serverRecord(() => call('GET /streak', { query: { today: dayKey() } }))

  const load = () => streak.load().catch(ui.apiError)

  const change = (rule: Partial<StreakRules>) => streak.change(rule, async () => {
    const updatedStreak = await call('PATCH /streak', { body: { ...rule, today: dayKey() } })
    // The rule also decides about today's stamp.
    library.loadHome().catch(ignoreApiError)
    return updatedStreak
  }).catch(ui.apiError)

  const setReminder = (reminderEnabled: boolean) => streak.change({ reminderEnabled }, async () => {
    const savedSettings = await call('PATCH /me/notifications', { body: { reminderEnabled } })
    // The reader's own record also contains the reminder.
    auth.load(true).catch(ignoreApiError)
    return { reminderEnabled: savedSettings.reminderEnabled, reminderTime: savedSettings.reminderTime }
  }).catch(ui.apiError)

  return { status: streak.value, failed: streak.failed, load, change, setReminder }
}

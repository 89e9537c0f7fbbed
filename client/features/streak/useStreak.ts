/*
 * Keeps the reader's streak in a record that shows a change before the server confirms it.
 * `change` and `setReminder` give the record both the new values and the request that saves them,
 * and the request returns the values that the server settled on. Errors go to the UI store.
 */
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
  // The day is read when the request is made, so a load after midnight asks for the new day.
  const streak = serverRecord(() => call('GET /streak', { query: { today: dayKey() } }))

  const load = () => streak.load().catch(ui.apiError)

  // Returns the whole streak from the server, since a new rule can change figures such as
  // `current` too.
  async function saveRule(rule: Partial<StreakRules>) {
    const updatedStreak = await call('PATCH /streak', { body: { ...rule, today: dayKey() } })
    // The rule also determines whether home shows a stamp for today.
    library.loadHome().catch(ignoreApiError)
    return updatedStreak
  }

  // The reminder is saved with the notification settings, not with the streak. Only the two fields
  // that belong to the streak are returned, so other settings don't end up in the record.
  async function saveReminder(isEnabled: boolean) {
    const settings = await call('PATCH /me/notifications', { body: { reminderEnabled: isEnabled } })
    // Reload the signed-in reader, whose data includes the reminder.
    auth.refetch().catch(ignoreApiError)
    return { reminderEnabled: settings.reminderEnabled, reminderTime: settings.reminderTime }
  }

  const change = (rule: Partial<StreakRules>) => streak.change(rule, () => saveRule(rule)).catch(ui.apiError)
  const setReminder = (reminderEnabled: boolean) =>
    streak.change({ reminderEnabled }, () => saveReminder(reminderEnabled)).catch(ui.apiError)

  return { status: streak.value, failed: streak.failed, load, change, setReminder }
}

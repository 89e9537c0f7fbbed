/*
 * Loads the notification settings into a server record and sends changes as partial updates. A
 * successful change also refreshes the count in the settings list and, for the reminder, the
 * signed-in reader.
 */
import type { NotificationPrefs } from '@contract/records'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import { useAuthStore } from '@/stores/auth'
import { serverRecord } from '@/stores/serverRecord'
import { countEnabledNotifications, updateSettingsSummary } from '@/stores/settingsSummary'
import { useUiStore } from '@/stores/ui'

/** Settings for notifications and the daily reminder. */
export function useNotifications() {
  const ui = useUiStore()
  const auth = useAuthStore()
  const prefs = serverRecord(() => call('GET /me/notifications'))

  const load = () => prefs.load().catch(ui.apiError)

  const change = (changes: Partial<NotificationPrefs>) => prefs.change(changes, async () => {
    const saved = await call('PATCH /me/notifications', { body: changes })
    // Counted from the full response, since `changes` may hold only one field.
    updateSettingsSummary({ notifCount: countEnabledNotifications(saved) })
    // The reminder is also stored in the record of the signed-in reader.
    const affectsReminder = 'reminderEnabled' in changes || 'reminderTime' in changes
    // Not awaited, and its errors are handled apart, so a failed refetch doesn't make a saved
    // change look failed. Switching the reminder off counts too, because `in` tests for the key
    // and not its value.
    if (affectsReminder) auth.refetch().catch(ignoreApiError)
    return saved
  }).catch(ui.apiError)

  return { prefs: prefs.value, load, change }
}

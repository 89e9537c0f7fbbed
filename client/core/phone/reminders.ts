import type { Id } from '@contract/records'
import { isNative } from '@/core/platform'
import { serialQueue } from '@/core/serialQueue'

// If the reader leaves the app during a session, notifications later ask whether they are still reading.

const reminders = [{ id: 7301, minutes: 30 }, { id: 7302, minutes: 60 }, { id: 7303, minutes: 120 }]

const sessionPath = /^\/reading\/[\da-f-]{36}\/session$/

const loadPlugin = () => import('@capacitor/local-notifications')

/** Runs calls in order, so that reminders aren't scheduled after the returning reader has cancelled them. */
const enqueue = serialQueue()

/** Returns whether notifications are allowed. Asks the reader unless they have already decided. */
export async function requestNotificationPermission(): Promise<boolean> {
  if (!isNative()) return false
  try {
    const { LocalNotifications } = await loadPlugin()
    const current = await LocalNotifications.checkPermissions()
    const mayAsk = current.display.startsWith('prompt')
    const { display } = mayAsk ? await LocalNotifications.requestPermissions() : current
    return display === 'granted'
  } catch {
    return false
  }
}

export interface ReadingReminder {
  title: string
  body: string
  userBookId: Id
  now?: number
}

/** Does nothing if notifications aren't allowed, instead of asking for permission. */
export async function scheduleReadingReminders({ title, body, userBookId, now = Date.now() }: ReadingReminder) {
  if (!isNative()) return
  await enqueue(async () => {
    const { LocalNotifications } = await loadPlugin()
    const { display } = await LocalNotifications.checkPermissions()
    if (display !== 'granted') return
    await LocalNotifications.schedule({
      notifications: reminders.map(({ id, minutes }) => ({
        id,
        title,
        body,
        schedule: { at: new Date(now + minutes * 60_000), allowWhileIdle: true },
        // Exact notifications need a permission, for which the plugin would open the phone's settings.
        isExactNotification: false,
        extra: { path: `/reading/${userBookId}/session` },
      })),
    })
  }).catch(() => {})
}

/** Cancels pending reminders and removes those already shown. */
export async function cancelReadingReminders() {
  if (!isNative()) return
  await enqueue(async () => {
    const { LocalNotifications } = await loadPlugin()
    const ids = reminders.map(({ id }) => id)
    await LocalNotifications.cancel({ notifications: ids.map(id => ({ id })) })
    await LocalNotifications.removeDeliveredNotificationsById({ ids })
  }).catch(() => {})
}

/** Calls `open` with the path of the session when the reader taps a reminder. */
export async function onReminderTap(open: (path: string) => void) {
  if (!isNative()) return
  try {
    const { LocalNotifications } = await loadPlugin()
    await LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) => {
      const { path } = (notification.extra ?? {}) as { path?: unknown }
      if (typeof path === 'string' && sessionPath.test(path)) open(path)
    })
  } catch {
    // Without the listener, tapping a reminder only opens the app.
  }
}

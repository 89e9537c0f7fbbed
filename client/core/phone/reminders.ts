import type { Id } from '@contract/records'
import { isNative } from '@/core/platform'
import { serialQueue } from '@/core/serialQueue'

// Who leaves the app with the clock running is asked after a while whether they are still reading.

const reminders = [{ id: 7301, minutes: 30 }, { id: 7302, minutes: 60 }, { id: 7303, minutes: 120 }]

const sessionPath = /^\/reading\/[\da-f-]{36}\/session$/

const loadPlugin = () => import('@capacitor/local-notifications')

/** Who leaves and comes right back must not find the reminders set after they were called off. */
const enqueue = serialQueue()

/** Whether the phone shows our notifications; the reader is asked only once. */
export async function requestNotificationPermission(): Promise<boolean> {
  if (!isNative()) return false
  try {
    const { LocalNotifications } = await loadPlugin()
    let { display } = await LocalNotifications.checkPermissions()
    if (display.startsWith('prompt')) ({ display } = await LocalNotifications.requestPermissions())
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

/** Never asks for the permission: without it there are no reminders. */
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
        extra: { path: `/reading/${userBookId}/session` },
      })),
    })
  }).catch(() => {})
}

/** Calls off what is still to come, and clears away what has been shown. */
export async function cancelReadingReminders() {
  if (!isNative()) return
  await enqueue(async () => {
    const { LocalNotifications } = await loadPlugin()
    const ids = reminders.map(({ id }) => id)
    await LocalNotifications.cancel({ notifications: ids.map(id => ({ id })) })
    await LocalNotifications.removeDeliveredNotificationsById({ ids })
  }).catch(() => {})
}

/** Tells where a tapped reminder leads. */
export async function onReminderTap(open: (path: string) => void) {
  if (!isNative()) return
  try {
    const { LocalNotifications } = await loadPlugin()
    await LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) => {
      const { path } = (notification.extra ?? {}) as { path?: unknown }
      if (typeof path === 'string' && sessionPath.test(path)) open(path)
    })
  } catch {
    // A tap then only opens the app.
  }
}

import { cancelReadingReminders, onReminderTap, scheduleReadingReminders } from '@/core/phone/reminders'
import { runningSessions } from '@/core/sessionTimerStorage'
import { lastReaderId } from '@/core/signIn'
import { translator } from '@/i18n'
import { router } from '@/router'
import { useLibraryStore } from '@/stores/library'

/** Schedules reminders if the reader leaves the app during a session, and cancels them on return. */
export async function remindOfRunningSession() {
  const { App } = await import('@capacitor/app')

  await App.addListener('appStateChange', ({ isActive }) => {
    void (isActive ? cancelReadingReminders() : scheduleReminders())
  })
  // If the system has ended the app in the background, reminders remain, and the next start fires no event. Keep them
  // if the app has only reloaded in the background.
  const { isActive } = await App.getState()
  if (isActive) void cancelReadingReminders()

  // The router cancels navigation that begins before the first page is open. Until the listener is added, the phone
  // keeps the tap that started the app.
  await router.isReady().catch(() => {})
  await onReminderTap(openRunningSession)
}

/** Returns the running sessions of the reader, whose account may not have loaded yet. */
const ownRunningSessions = () => runningSessions(lastReaderId() ?? '')

/**
 * Opens the session of a tapped reminder if that session is still running. When Android restarts an app that was opened
 * by a tap, it reports the old tap again.
 */
function openRunningSession(path: string) {
  const isRunning = ownRunningSessions().some(({ userBookId }) => path === `/reading/${userBookId}/session`)
  if (isRunning) void router.push(path)
}

async function scheduleReminders() {
  const [session] = ownRunningSessions()
  if (!session) return

  const { t } = translator
  const { userBookId } = session
  const title = useLibraryStore().books.get(userBookId)?.book.title
  await scheduleReadingReminders({
    title: t('session.stillTitle'),
    body: title ? t('session.stillBody', { title }) : t('session.stillBodyPlain'),
    userBookId,
  })
}

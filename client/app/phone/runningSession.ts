import type { AppState } from '@capacitor/app'
import { cancelReadingReminders, onReminderTap, scheduleReadingReminders } from '@/core/phone/reminders'
import { runningSessions } from '@/core/sessionTimerStorage'
import { lastReaderId } from '@/core/signIn'
import { translator } from '@/i18n'
import { router } from '@/router'
import { useLibraryStore } from '@/stores/library'

/** Schedules reminders if the reader leaves the app during a session, and cancels them on return. */
export async function remindOfRunningSession() {
  const { App } = await import('@capacitor/app')

  const updateReminders = ({ isActive }: AppState) => {
    void (isActive ? cancelReadingReminders() : scheduleReminders())
  }
  await App.addListener('appStateChange', updateReminders)
  // If the system has ended the app in the background, reminders remain, and the next start fires no event.
  updateReminders(await App.getState())

  // The router cancels navigation that begins before the first page is open. The phone keeps the tap until then.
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

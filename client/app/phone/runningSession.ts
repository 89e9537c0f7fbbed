import { cancelReadingReminders, onReminderTap, scheduleReadingReminders } from '@/core/phone/reminders'
import { runningSessions } from '@/core/sessionTimerStorage'
import { translator } from '@/i18n'
import { router } from '@/router'
import { useAuthStore } from '@/stores/auth'
import { useLibraryStore } from '@/stores/library'

/** Schedules reminders if the reader leaves the app during a session, and cancels them on return. */
export async function remindOfRunningSession() {
  const { App } = await import('@capacitor/app')

  await App.addListener('appStateChange', ({ isActive }) => {
    void (isActive ? cancelReadingReminders() : scheduleReminders())
  })
  await onReminderTap(path => { void router.push(path) })
}

async function scheduleReminders() {
  const { me } = useAuthStore()
  const [session] = me ? runningSessions(me.id) : []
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

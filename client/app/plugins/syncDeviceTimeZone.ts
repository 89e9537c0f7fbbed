import { useEventListener } from '@vueuse/core'
import { watch } from 'vue'
import type { Id } from '@contract/records'
import { call } from '@/core/call'
import { logUnexpectedError } from '@/core/logErrors'
import { useAuthStore } from '@/stores/auth'

const deviceTimeZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

/** Sends the device's time zone to the server once for each reader who signs in, and again when it has changed. */
export function syncDeviceTimeZone() {
  const auth = useAuthStore()
  let lastSent: { id: Id, timeZone: string } | null = null

  function send(id: Id, timeZone: string) {
    const sent = { id, timeZone }
    lastSent = sent
    call('PUT /me/time-zone', { body: { timeZone } }).catch(error => {
      logUnexpectedError(error)
      if (lastSent === sent) lastSent = null
    })
  }

  watch(() => auth.me?.id, id => {
    const timeZone = deviceTimeZone()
    if (id && id !== lastSent?.id && timeZone) send(id, timeZone)
  }, { immediate: true })

  // The reader may travel while the app stays open.
  useEventListener(document, 'visibilitychange', () => {
    if (document.hidden || !lastSent || lastSent.id !== auth.me?.id) return
    const timeZone = deviceTimeZone()
    if (timeZone && timeZone !== lastSent.timeZone) send(lastSent.id, timeZone)
  })
}

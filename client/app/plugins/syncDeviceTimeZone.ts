import { useEventListener } from '@vueuse/core'
import { watch } from 'vue'
import type { Id } from '@contract/records'
import { call } from '@/core/call'
import { logUnexpectedError } from '@/core/faults'
import { useAuthStore } from '@/stores/auth'

const zoneOfDevice = () => Intl.DateTimeFormat().resolvedOptions().timeZone

/** Tells the server the device's time zone, once for each reader who signs in, and anew when they have travelled. */
export function syncDeviceTimeZone() {
  const auth = useAuthStore()
  let told: { id: Id, timeZone: string } | null = null

  function tell(id: Id, timeZone: string) {
    const telling = told = { id, timeZone }
    call('PUT /me/time-zone', { body: { timeZone } }).catch(error => {
      logUnexpectedError(error)
      if (told === telling) told = null
    })
  }

  watch(() => auth.me?.id, id => {
    const timeZone = zoneOfDevice()
    if (id && id !== told?.id && timeZone) tell(id, timeZone)
  }, { immediate: true })

  // The app may stay open in a pocket all the way to the other side of the world.
  useEventListener(document, 'visibilitychange', () => {
    if (document.hidden || !told || told.id !== auth.me?.id) return
    const timeZone = zoneOfDevice()
    if (timeZone && timeZone !== told.timeZone) tell(told.id, timeZone)
  })
}

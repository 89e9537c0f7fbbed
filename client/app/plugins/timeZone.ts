import { watch } from 'vue'
import { call } from '@/core/call'
import { reportFault } from '@/core/faults'
import { useAuthStore } from '@/stores/auth'

/** Tells the server the device's time zone, once for each reader who signs in. */
export function timeZone() {
  const auth = useAuthStore()
  let told: string | null = null

  watch(() => auth.me?.id, id => {
    const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
    if (!id || id === told || !timeZone) return
    told = id
    call('PUT /me/time-zone', { body: { timeZone } }).catch(fault => {
      reportFault(fault)
      if (told === id) told = null
    })
  }, { immediate: true })
}

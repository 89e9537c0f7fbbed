import { watch } from 'vue'
import { apiRequest } from '@/core/api'
import { useAuthStore } from '@/stores/auth'

/** Tells the server the device's time zone, once for each reader who signs in. */
export function timeZone() {
  const auth = useAuthStore()
  let told: string | null = null

  watch(() => auth.me?.id, id => {
    const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
    if (!id || id === told || !timeZone) return
    told = id
    apiRequest('/me/time-zone', { method: 'PUT', body: { timeZone } }).catch(() => {
      if (told === id) told = null
    })
  }, { immediate: true })
}

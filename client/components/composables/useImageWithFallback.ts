import { whenever } from '@vueuse/core'
import { computed, ref } from 'vue'
import { useUiStore } from '@/stores/ui'

/**
 * Returns the URL of a picture, or that of its fallback if it fails to load. Tries again when the connection is back.
 */
export function useImageWithFallback(address: () => string, standIn: () => string) {
  const failedAddress = ref<string>()
  const ui = useUiStore()
  whenever(() => ui.online, () => { failedAddress.value = undefined })

  const src = computed(() => failedAddress.value === address() ? standIn() : address())
  return { src, showFallback: () => { failedAddress.value = address() } }
}

import { whenever } from '@vueuse/core'
import { computed, ref } from 'vue'
import { useUiStore } from '@/stores/ui'

/**
 * Returns the URL of a picture, or that of its fallback if it fails to load. Tries again when the connection is back.
 */
export function useImageWithFallback(url: () => string, fallbackUrl: () => string) {
  const failedUrl = ref<string>()
  const ui = useUiStore()
  whenever(() => ui.online, () => { failedUrl.value = undefined })

  const src = computed(() => failedUrl.value === url() ? fallbackUrl() : url())
  return { src, showFallback: () => { failedUrl.value = url() } }
}

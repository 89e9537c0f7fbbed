import { whenever } from '@vueuse/core'
import { computed, ref } from 'vue'
import { useUiStore } from '@/stores/ui'

/**
 * The address of a picture; of its stand-in, if it has one, while it is lost on the way. It comes with the connection.
 */
export function useImageWithFallback(address: () => string, standIn: () => string) {
  const lost = ref<string>()
  const ui = useUiStore()
  whenever(() => ui.online, () => { lost.value = undefined })

  const src = computed(() => lost.value === address() ? standIn() : address())
  return { src, showFallback: () => { lost.value = address() } }
}

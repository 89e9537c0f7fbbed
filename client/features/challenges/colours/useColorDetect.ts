import { computed, ref, type Ref } from 'vue'
import { readStoredText, writeStoredText } from '@/utils/browser/storage'

const storageKey = 'ruvo.colorDetect'
let shared: Ref<boolean> | undefined

/** Whether Ruvo suggests the colours of covers, stored on the device. */
export function useColorDetect() {
  const on = shared ??= ref(readStoredText(storageKey) !== '0')
  return computed({
    get: () => on.value,
    set(value) {
      on.value = value
      writeStoredText(storageKey, value ? '1' : '0')
    },
  })
}

import { computed, ref, type Ref } from 'vue'
import { readStoredText, writeStoredText } from '@/utils/browser/storage'

const storageKey = 'ruvo.colorDetect'
let sharedSetting: Ref<boolean> | undefined

/** Whether Ruvo suggests the colours of covers, stored on the device. */
export function useColorDetect() {
  sharedSetting ??= ref(readStoredText(storageKey) !== '0')
  const isDetectionOn = sharedSetting
  return computed({
    get: () => isDetectionOn.value,
    set(isOn) {
      isDetectionOn.value = isOn
      writeStoredText(storageKey, isOn ? '1' : '0')
    },
  })
}

import { onMounted, ref, watch, type Ref } from 'vue'
import { isBookEan, isValidIsbn } from '@contract/isbn'
import { scanBarcode } from '@/core/phone/barcodes'
import { hapticTap } from '@/core/phone/haptics'
import { isNative } from '@/core/platform'
import { useTranslate } from '@/i18n'
import { watchForBarcode } from './barcodeReader'
import { useCamera } from './useCamera'
import { useIsbnLookup } from './useIsbnLookup'

/** Reads a barcode with the phone's own scanner or the camera, or accepts a typed ISBN. */
export function useScanner(video: Readonly<Ref<HTMLVideoElement | null>>) {
  const { t } = useTranslate()
  const { camera, startCamera, stopCamera, ...torch } = useCamera(video)
  const { phase, lookUp, ...lookup } = useIsbnLookup()
  /** Whether the phone has its own scanner, which can be opened again. */
  const hasScanner = ref(false)
  const typedIsbn = ref('')
  const invalid = ref(false)
  watch(typedIsbn, () => { invalid.value = false })

  onMounted(() => isNative() ? scanWithPhone() : scanWithCamera())

  async function scanWithPhone() {
    camera.value = 'starting'
    const code = await scanBarcode({ instructions: t('find.scan.aim'), cancel: t('find.scan.close') })
    if (code === 'unsupported') return scanWithCamera()
    hasScanner.value = true
    camera.value = 'off'
    const wasCancelled = code === null
    invalid.value = !wasCancelled && !lookUpIfBook(code)
  }

  async function scanWithCamera() {
    await startCamera()
    if (camera.value === 'on') await scanVideo()
  }

  async function scanVideo() {
    // Without a barcode reader, the camera is useless.
    if (video.value) await watchForBarcode(video.value, lookUpIfBook).catch(stopCamera)
  }

  function lookUpIfBook(code: string): boolean {
    if (phase.value !== 'scan' || !isBookEan(code)) return false
    void hapticTap()
    void lookUp(code)
    return true
  }

  function lookUpTyped() {
    invalid.value = !isValidIsbn(typedIsbn.value)
    if (!invalid.value) void lookUp(typedIsbn.value)
  }

  async function scanAgain() {
    phase.value = 'scan'
    typedIsbn.value = ''
    invalid.value = false
    if (camera.value === 'on') await scanVideo()
    else if (hasScanner.value) await scanWithPhone()
  }

  return { camera, ...torch, phase, ...lookup, lookUp, hasScanner, typedIsbn, invalid, lookUpTyped, scanAgain }
}

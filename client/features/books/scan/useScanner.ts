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
  const { camera, startCamera, stopCamera, hasTorch, torchOn, toggleTorch } = useCamera(video)
  const { phase, isbn, book, errorCode, lookUp } = useIsbnLookup()
  const hasPhoneScanner = ref(false)
  const { typedIsbn, isInvalid, lookUpTyped, clearTyped } = useTypedIsbn(lookUp)

  onMounted(() => isNative() ? scanWithPhone() : scanWithCamera())

  async function scanWithPhone() {
    camera.value = 'starting'
    const code = await scanBarcode({ instructions: t('find.scan.aim'), cancel: t('find.scan.close') })
    if (code === 'unsupported') return scanWithCamera()
    hasPhoneScanner.value = true
    camera.value = 'off'
    const wasCancelled = code === null
    const isBook = !wasCancelled && lookUpIfBook(code)
    isInvalid.value = !wasCancelled && !isBook
  }

  async function scanWithCamera() {
    await startCamera()
    if (camera.value === 'on') await scanVideo()
  }

  async function scanVideo() {
    // Stop the camera if the browser has no way to read barcodes.
    if (video.value) await watchForBarcode(video.value, lookUpIfBook).catch(stopCamera)
  }

  function lookUpIfBook(code: string): boolean {
    if (phase.value !== 'scan' || !isBookEan(code)) return false
    void hapticTap()
    void lookUp(code)
    return true
  }

  async function scanAgain() {
    phase.value = 'scan'
    clearTyped()
    if (camera.value === 'on') await scanVideo()
    else if (hasPhoneScanner.value) await scanWithPhone()
  }

  return {
    camera, hasTorch, torchOn, toggleTorch, phase, isbn, book, errorCode, lookUp,
    hasPhoneScanner, typedIsbn, isInvalid, lookUpTyped, scanAgain,
  }
}

function useTypedIsbn(lookUp: (isbn: string) => Promise<void>) {
  const typedIsbn = ref('')
  const isInvalid = ref(false)
  watch(typedIsbn, () => { isInvalid.value = false })

  function lookUpTyped() {
    isInvalid.value = !isValidIsbn(typedIsbn.value)
    if (!isInvalid.value) void lookUp(typedIsbn.value)
  }
  function clearTyped() {
    typedIsbn.value = ''
    isInvalid.value = false
  }
  return { typedIsbn, isInvalid, lookUpTyped, clearTyped }
}

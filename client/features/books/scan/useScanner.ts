/*
 * Takes an ISBN from the phone's scanner, the video or a text field, and passes it to one shared
 * lookup. Mounting chooses the scanner by platform, and falls back to the video if the phone's
 * scanner is unsupported. Both ways of scanning filter codes with the same check, while typed text
 * has its own. That check accepts codes only in the phase 'scan', so a new scan has to reset the
 * phase first.
 */
import { onMounted, ref, watch, type Ref } from 'vue'
import { isBookEan, isValidIsbn } from '@contract/isbn'
import { scanBarcode } from '@/core/phone/barcodes'
import { hapticTap } from '@/core/phone/haptics'
import { isNative } from '@/core/platform'
import { useTranslate } from '@/i18n'
import { findBarcode } from './barcodeReader'
import { useCamera } from './useCamera'
import { useIsbnLookup } from './useIsbnLookup'

/** Reads a barcode with the phone's own scanner or the camera, or accepts a typed ISBN. */
export function useScanner(video: Readonly<Ref<HTMLVideoElement | null>>) {
  const { t } = useTranslate()
  const { cameraState, startCamera, stopCamera, hasTorch, isTorchOn, toggleTorch } = useCamera(video)
  const { phase, isbn, book, errorCode, lookUp } = useIsbnLookup()
  const hasNativeScanner = ref(false)
  const { typedIsbn, isIsbnInvalid, lookUpTypedIsbn, clearTypedIsbn } = useTypedIsbn(lookUp)

  onMounted(() => isNative() ? scanWithNativeScanner() : scanWithVideo())

  async function scanWithNativeScanner() {
    cameraState.value = 'starting'
    const code = await scanBarcode({ instructions: t('find.scan.aim'), cancel: t('find.scan.close') })
    // Returns before hasNativeScanner is set, so scanAgain won't come back to the phone's scanner.
    if (code === 'unsupported') return scanWithVideo()
    hasNativeScanner.value = true
    cameraState.value = 'off'
    const wasCancelled = code === null
    const isWanted = !wasCancelled && isWantedBarcode(code)
    // A cancelled scan is neither wanted nor invalid. Only a code that was read and refused sets
    // the mark.
    isIsbnInvalid.value = !wasCancelled && !isWanted
    if (isWanted) lookUpScannedBook(code)
  }

  async function scanWithVideo() {
    await startCamera()
    if (cameraState.value === 'on') await readBarcodeFromVideo()
  }

  async function readBarcodeFromVideo() {
    if (!video.value) return
    // Stop the camera if the browser has no way to read barcodes.
    const code = await findBarcode(video.value, isWantedBarcode).catch(stopCamera)
    // There is no code if the camera was stopped, nor after the catch above, since stopCamera
    // returns nothing.
    if (code) lookUpScannedBook(code)
  }

  // The video is still being read while the reader types, so the phase check keeps a barcode in
  // view from replacing a typed ISBN that is already being looked up.
  const isWantedBarcode = (code: string) => phase.value === 'scan' && isBookEan(code)

  function lookUpScannedBook(code: string) {
    void hapticTap()
    void lookUp(code)
  }

  async function scanAgain() {
    phase.value = 'scan'
    clearTypedIsbn()
    // Finding a barcode doesn't stop the camera, so reading can resume without requesting it
    // again.
    if (cameraState.value === 'on') await readBarcodeFromVideo()
    else if (hasNativeScanner.value) await scanWithNativeScanner()
  }

  return {
    cameraState, hasTorch, isTorchOn, toggleTorch, phase, isbn, book, errorCode, lookUp,
    hasNativeScanner, typedIsbn, isIsbnInvalid, lookUpTypedIsbn, scanAgain,
  }
}

function useTypedIsbn(lookUp: (isbn: string) => Promise<void>) {
  const typedIsbn = ref('')
  const isIsbnInvalid = ref(false)
  // Editing the text removes the mark until the next attempt.
  watch(typedIsbn, () => { isIsbnInvalid.value = false })

  function lookUpTypedIsbn() {
    isIsbnInvalid.value = !isValidIsbn(typedIsbn.value)
    if (!isIsbnInvalid.value) void lookUp(typedIsbn.value)
  }
  function clearTypedIsbn() {
    typedIsbn.value = ''
    // Needed besides the watcher, which doesn't run if the text was already empty, for example
    // after the phone's scanner read a barcode of something else.
    isIsbnInvalid.value = false
  }
  return { typedIsbn, isIsbnInvalid, lookUpTypedIsbn, clearTypedIsbn }
}

import { isNative } from '@/core/platform'

interface ScannerTexts {
  instructions: string
  /** Accessible name of the button that ends the scan. */
  cancel: string
}

/**
 * Scans the barcode of a book with the phone's scanner. Returns null if the reader cancels or denies access to the
 * camera, and `unsupported` if there is no scanner.
 */
export async function scanBarcode({ instructions, cancel }: ScannerTexts): Promise<string | null> {
  if (!isNative()) return 'unsupported'
  try {
    const {
      CapacitorBarcodeScanner, CapacitorBarcodeScannerAndroidScanningLibrary: Library,
      CapacitorBarcodeScannerCameraDirection: Camera, CapacitorBarcodeScannerScanOrientation: Orientation,
      CapacitorBarcodeScannerTypeHint: Kind,
    } = await import('@capacitor/barcode-scanner')
    const { ScanResult } = await CapacitorBarcodeScanner.scanBarcode({
      hint: Kind.EAN_13,
      cameraDirection: Camera.BACK,
      scanOrientation: Orientation.PORTRAIT,
      scanInstructions: instructions,
      cancelButtonAccessibilityLabel: cancel,
      android: { scanningLibrary: Library.MLKIT },
    })
    return ScanResult || null
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error)
    const isCancelledOrDenied = /cancel|permission|denied/i.test(message)
    return isCancelledOrDenied ? null : 'unsupported'
  }
}

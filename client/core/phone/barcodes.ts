import { isNative } from '@/core/platform'

interface ScannerTexts {
  instructions: string
  /** Names the button that ends the scan. */
  cancel: string
}

/**
 * Reads the barcode of a book with the phone's own scanner. Null when the reader called it off or allows no camera;
 * `unsupported` where there is no such scanner.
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
    return /cancel|permission|denied/i.test(message) ? null : 'unsupported'
  }
}

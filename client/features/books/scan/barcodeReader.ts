interface BarcodeReader {
  /** Returns the barcodes in the current frame of the video. */
  read: (video: HTMLVideoElement) => Promise<string[]> | string[]
  pauseBetweenReadsMs: number
}

/** The BarcodeDetector API of some browsers. */
interface BuiltInDetector {
  new (options: { formats: string[] }): { detect: (video: HTMLVideoElement) => Promise<{ rawValue: string }[]> }
  getSupportedFormats: () => Promise<string[]>
}

async function builtInReader(): Promise<BarcodeReader | null> {
  const { BarcodeDetector } = window as { BarcodeDetector?: BuiltInDetector }
  const formats = await BarcodeDetector?.getSupportedFormats().catch((): string[] => [])
  if (!BarcodeDetector || !formats?.includes('ean_13')) return null
  const detector = new BarcodeDetector({ formats: ['ean_13'] })
  return {
    read: async video => (await detector.detect(video)).map(({ rawValue }) => rawValue),
    pauseBetweenReadsMs: 180,
  }
}

async function bundledReader(): Promise<BarcodeReader> {
  const { decodeEan13 } = await import('./ean13Decoder')
  return { read: decodeEan13, pauseBetweenReadsMs: 150 }
}

/**
 * Looks for a wanted barcode in a video, and returns it, or nothing if the camera is stopped first. Rejects only if
 * there is no way to read barcodes.
 */
export async function findBarcode(
  video: HTMLVideoElement, isWanted: (code: string) => boolean,
): Promise<string | undefined> {
  const { read, pauseBetweenReadsMs } = await builtInReader() ?? await bundledReader()
  const isCameraOn = () => !!video.srcObject
  const readOrNothing = async () => {
    try {
      return await read(video)
    } catch {
      return []
    }
  }
  while (isCameraOn()) {
    const hasFrame = video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA
    if (hasFrame) {
      const codes = await readOrNothing()
      if (!isCameraOn()) return
      const wantedCode = codes.find(isWanted)
      if (wantedCode) return wantedCode
    }
    await new Promise(resolve => { setTimeout(resolve, pauseBetweenReadsMs) })
  }
}

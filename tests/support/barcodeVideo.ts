import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'

/** ISBN in front of the camera in all end-to-end tests. It is in no catalogue. */
export const isbnOnCamera = '9789023400011'

const [width, height] = [640, 480]
const [barWidth, barHeight] = [4, 180]
/** Brightness values of a YUV video. */
const [black, white] = [16, 235]

/** Bars of each digit on the left side of a barcode. */
const leftPatterns = ['0001101', '0011001', '0010011', '0111101', '0100011', '0110001', '0101111', '0111011', '0110111', '0001011']
const invert = (bits: string) => [...bits].map(bit => bit === '0' ? '1' : '0').join('')
const mirror = (bits: string) => [...bits].reverse().join('')
/** The first digit of an ISBN has no bars. Instead, it decides which of the next six digits are mirrored. */
const mirroredDigits = ['000000', '001011', '001101', '001110', '010011', '011001', '011100', '010101', '010110', '011010']

/** The 95 bars and gaps of an EAN-13 barcode, 1 for a bar. */
function ean13Bars(code: string): string {
  const [firstDigit = 0, ...digits] = [...code].map(Number)
  const patterns = digits.map((digit, position) => {
    const leftPattern = leftPatterns[digit] ?? ''
    const isInRightHalf = position >= 6
    if (isInRightHalf) return invert(leftPattern)
    const isMirrored = mirroredDigits[firstDigit]?.[position] === '1'
    return isMirrored ? mirror(invert(leftPattern)) : leftPattern
  })
  const [edge, centre] = ['101', '01010']
  return [edge, ...patterns.slice(0, 6), centre, ...patterns.slice(6), edge].join('')
}

/** Creates a video of a barcode, which Chromium can show instead of a camera. Returns the path of the file. */
export async function createBarcodeVideo(folder: string): Promise<string> {
  const bars = ean13Bars(isbnOnCamera)
  const left = Math.round((width - bars.length * barWidth) / 2)
  const whiteRow = Buffer.alloc(width, white)
  const barcodeRow = Buffer.alloc(width, white)
  for (const [index, bar] of [...bars].entries()) {
    if (bar === '1') barcodeRow.fill(black, left + index * barWidth, left + (index + 1) * barWidth)
  }
  const showsBarcode = (y: number) => Math.abs(y - height / 2) < barHeight / 2
  const rows = Array.from({ length: height }, (_, y) => showsBarcode(y) ? barcodeRow : whiteRow)
  const noColour = Buffer.alloc(width * height / 2, 128)
  const frame = Buffer.concat([Buffer.from('FRAME\n'), ...rows, noColour])

  const file = join(folder, 'book.y4m')
  await writeFile(file, Buffer.concat([Buffer.from(`YUV4MPEG2 W${width} H${height} F10:1 Ip A1:1 C420\n`), frame, frame]))
  return file
}

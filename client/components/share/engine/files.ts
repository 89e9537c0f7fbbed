import { isShareCancelled, nativeShareFile } from '@/core/phone/sharing'

/** Hands a picture to the share sheet of the phone or browser. A browser without one downloads it. */
export async function shareImageFile(
  png: Blob, name: string, title: string,
): Promise<'shared' | 'cancelled' | 'downloaded'> {
  const shared = await nativeShareFile(png, name, title) ?? await shareInBrowser(png, name, title)
  if (shared) return shared
  download(png, name)
  return 'downloaded'
}

/** Whether the file is downloaded; on a phone it goes to the share sheet, from where it can be saved. */
export async function saveImageFile(file: Blob, name: string): Promise<boolean> {
  if (await nativeShareFile(file, name, name)) return false
  download(file, name)
  return true
}

async function shareInBrowser(png: Blob, name: string, title: string): Promise<'shared' | 'cancelled' | null> {
  const files = [new File([png], name, { type: 'image/png' })]
  if (!navigator.share || !navigator.canShare?.({ files })) return null
  try {
    await navigator.share({ files, title })
    return 'shared'
  } catch (error) {
    return isShareCancelled(error) ? 'cancelled' : null
  }
}

/** Some browsers ask first where to put the file, and only then fetch it. */
const timeToAsk = 40_000

function download(file: Blob, name: string) {
  const url = URL.createObjectURL(file)
  const link = document.createElement('a')
  link.href = url
  link.download = name
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(url), timeToAsk)
}

import { isNative } from '@/core/platform'

interface SharedLink {
  title: string
  text?: string
  url: string
}

type Shared = 'shared' | 'cancelled'

/** Opens the device's share sheet for a link. Returns `unavailable` if the browser has none or can't open it. */
export function shareLink(link: SharedLink): Promise<Shared | 'unavailable'> {
  if (isNative()) return openShareSheet(link)
  if (!navigator.share) return Promise.resolve('unavailable')
  return navigator.share(link).then(() => 'shared', error => isShareCancelled(error) ? 'cancelled' : 'unavailable')
}

/** Whether the reader closed the share sheet, or an earlier one is still open. Neither needs a fallback. */
export const isShareCancelled = (error: unknown) =>
  error instanceof Error && ['AbortError', 'InvalidStateError'].includes(error.name)

/** Opens the phone's share sheet for an image. Returns null in browsers, where callers share the image differently. */
export async function nativeShareFile(image: Blob, fileName: string, title: string): Promise<Shared | null> {
  if (!isNative()) return null
  const { Directory, Filesystem } = await import('@capacitor/filesystem')
  const { uri } = await Filesystem.writeFile({
    path: `share/${fileName.replace(/[^\w.-]/gu, '_') || 'ruvo.png'}`,
    data: await blobToBase64(image),
    directory: Directory.Cache,
    recursive: true,
  })
  return openShareSheet({ title, files: [uri] })
}

async function openShareSheet(
  content: { title: string, text?: string, url?: string, files?: string[] },
): Promise<Shared> {
  const { Share } = await import('@capacitor/share')
  return Share.share({ ...content, dialogTitle: content.title }).then(() => 'shared', () => 'cancelled')
}

/** Returns the Base64 text without the `data:` prefix. */
export function blobToBase64(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^.*?,/, ''))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}

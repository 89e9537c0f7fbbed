import { isNative } from '@/core/platform'

interface SharedLink {
  title: string
  text?: string
  url: string
}

type Shared = 'shared' | 'cancelled'

/** Hands a link to the device's share sheet; `unavailable` in a browser that has none, or refuses to open it. */
export function shareLink(link: SharedLink): Promise<Shared | 'unavailable'> {
  if (isNative()) return openShareSheet(link)
  if (!navigator.share) return Promise.resolve('unavailable')
  return navigator.share(link).then(() => 'shared', error => isShareCancelled(error) ? 'cancelled' : 'unavailable')
}

/** Closed by the reader, or still open from the last time: nothing takes its place. */
export const isShareCancelled = (error: unknown) =>
  error instanceof Error && ['AbortError', 'InvalidStateError'].includes(error.name)

/** Hands a picture to the phone's share sheet. Null in a browser, which has ways of its own. */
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

/** The bytes alone, without the `data:` in front of them. */
export function blobToBase64(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^.*?,/, ''))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}

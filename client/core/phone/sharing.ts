import { isNative } from '@/core/platform'

interface SharedLink {
  title: string
  text?: string
  url: string
}

type Shared = 'shared' | 'cancelled'

/** Hands a link to the device's share sheet; `unavailable` in a browser that has none. */
export function shareLink(link: SharedLink): Promise<Shared | 'unavailable'> {
  if (isNative()) return openShareSheet(link)
  if (!navigator.share) return Promise.resolve('unavailable')
  return outcome(() => navigator.share(link))
}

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

const openShareSheet = (content: { title: string, text?: string, url?: string, files?: string[] }) =>
  outcome(async () => {
    const { Share } = await import('@capacitor/share')
    await Share.share({ ...content, dialogTitle: content.title })
  })

const outcome = (share: () => Promise<void>) => share().then(() => 'shared' as const, () => 'cancelled' as const)

/** The bytes alone, without the `data:` in front of them. */
export function blobToBase64(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^.*?,/, ''))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}

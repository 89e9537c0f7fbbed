import { isShareCancelled, nativeShareFile } from '@/core/phone/sharing'

/** Opens the share sheet with an image, or downloads the image if the browser can't share it. */
export async function shareImageFile(png: Blob, name: string, title: string) {
  const shared = await nativeShareFile(png, name, title) ?? await shareInBrowser(png, name, title)
  if (shared) return shared
  download(png, name)
  return 'downloaded'
}

/** Saves an image, on phones through the share sheet. Returns whether it was downloaded. */
export async function saveImageFile(file: Blob, name: string): Promise<boolean> {
  if (await nativeShareFile(file, name, name)) return false
  download(file, name)
  return true
}

async function shareInBrowser(png: Blob, name: string, title: string): Promise<'shared' | 'cancelled' | null> {
  const files = [new File([png], name, { type: 'image/png' })]
  const canShareFiles = !!navigator.share && navigator.canShare?.({ files })
  if (!canShareFiles) return null
  try {
    await navigator.share({ files, title })
    return 'shared'
  } catch (error) {
    return isShareCancelled(error) ? 'cancelled' : null
  }
}

/** Milliseconds before the URL is revoked, since some browsers first ask where to save the file. */
const urlLifetimeMs = 40_000

function download(file: Blob, name: string) {
  const url = URL.createObjectURL(file)
  const link = document.createElement('a')
  link.href = url
  link.download = name
  document.body.append(link)
  link.click()
  link.remove()
  setTimeout(() => URL.revokeObjectURL(url), urlLifetimeMs)
}

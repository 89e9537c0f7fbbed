import type { Id } from '@contract/records'
import { shareLink } from '@/core/phone/sharing'
import { webLinkOrigin } from '@/core/platform'
import { useUiStore } from '@/stores/ui'
import { copyText } from '@/utils/browser/copyText'

/** Shares the link to a book, or copies it if there is no share sheet. */
export async function shareBookLink(title: string, bookId: Id) {
  const ui = useUiStore()
  const url = `${webLinkOrigin()}/book/${bookId}`
  const shareResult = await shareLink({ title, url })
  if (shareResult !== 'unavailable') return
  try {
    await copyText(url)
    ui.toast('book.linkCopied', 'info')
  } catch {
    ui.toast('errors.unknown')
  }
}

/** Copies a text. Without HTTPS, browsers lack the clipboard API, so the older copy command is used. */
export async function copyText(text: string) {
  if ('clipboard' in navigator) return navigator.clipboard.writeText(text)

  const focusedElement = document.activeElement
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true // Don't open the on-screen keyboard.
  field.style.position = 'fixed'
  document.body.append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  if (focusedElement instanceof HTMLElement) focusedElement.focus({ preventScroll: true })
  if (!isCopied) throw new Error('Nothing was copied.')
}

/** Pages without HTTPS have no clipboard, but the command from before there was one. */
export async function copyText(text: string) {
  if ('clipboard' in navigator) return navigator.clipboard.writeText(text)

  const focused = document.activeElement
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true // So that no keyboard comes up.
  field.style.position = 'fixed'
  document.body.append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  if (!isCopied) throw new Error('Nothing was copied.')
}

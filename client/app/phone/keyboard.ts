const fields = 'input, textarea, select'
const editable = `${fields}, [contenteditable]:not([contenteditable="false"])`
const keepsKeyboard = `${editable}, label, [data-keep-keyboard]`
const buttons = 'button, a, [role="button"]'

/** Keeps the field in sight that is being filled in, and puts the keyboard away when the reader taps elsewhere. */
export async function manageKeyboard() {
  const { Keyboard } = await import('@capacitor/keyboard')

  await Keyboard.addListener('keyboardDidShow', () => {
    const field = document.activeElement
    if (field?.matches(fields)) field.scrollIntoView({ block: 'nearest' })
  })

  function putAway({ type, target }: Event) {
    const field = document.activeElement
    if (!(field instanceof HTMLElement && field.matches(editable))) return
    if (!(target instanceof Element) || target.closest(keepsKeyboard)) return
    // The page moves as the keyboard goes: a button must have had its click by then.
    const isButton = target.closest(buttons) !== null
    if (isButton !== (type === 'click')) return
    field.blur()
    Keyboard.hide().catch(() => {})
  }
  window.addEventListener('pointerdown', putAway, { capture: true })
  window.addEventListener('click', putAway, { capture: true })
}

const fieldSelector = 'input, textarea, select'
const editableSelector = `${fieldSelector}, [contenteditable]:not([contenteditable="false"])`
const keepsKeyboardSelector = `${editableSelector}, label, [data-keep-keyboard]`
const buttonSelector = 'button, a, [role="button"]'

/** Keeps the focused field visible above the keyboard, and hides the keyboard when the reader taps elsewhere. */
export async function manageKeyboard() {
  const { Keyboard } = await import('@capacitor/keyboard')

  await Keyboard.addListener('keyboardDidShow', () => {
    const field = document.activeElement
    if (field?.matches(fieldSelector)) field.scrollIntoView({ block: 'nearest' })
  })

  function hideKeyboard({ type, target }: Event) {
    const field = document.activeElement
    if (!(field instanceof HTMLElement && field.matches(editableSelector))) return
    if (!(target instanceof Element) || target.closest(keepsKeyboardSelector)) return
    // The page moves when the keyboard hides. If a button was pressed, wait for its click.
    const isButton = target.closest(buttonSelector) !== null
    if (isButton !== (type === 'click')) return
    field.blur()
    Keyboard.hide().catch(() => {})
  }
  window.addEventListener('pointerdown', hideKeyboard, { capture: true })
  window.addEventListener('click', hideKeyboard, { capture: true })
}

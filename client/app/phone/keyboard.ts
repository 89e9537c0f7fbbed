import { platformName } from '@/core/platform'

const formFieldSelector = 'input, textarea, select'
const editableSelector = `${formFieldSelector}, [contenteditable]:not([contenteditable="false"])`
const keepsKeyboardSelector = `${editableSelector}, label, [data-keep-keyboard]`
const buttonSelector = 'button, a, [role="button"]'

/** Keeps the focused field visible above the keyboard, and hides the keyboard when the reader taps elsewhere. */
export async function installKeyboardListeners() {
  const { Keyboard } = await import('@capacitor/keyboard')
  await Keyboard.addListener('keyboardDidShow', scrollToFocusedField)
  // iPhones shrink the page only after this event. On Android, this listener would also move the page when the keyboard
  // hides, since the field can keep the focus.
  if (platformName() === 'ios') window.addEventListener('resize', scrollToFocusedField)

  function hideKeyboardAfterTapOn(element: Element) {
    const field = document.activeElement
    const isTyping = field instanceof HTMLElement && field.matches(editableSelector)
    if (!isTyping || element.closest(keepsKeyboardSelector)) return
    field.blur()
    Keyboard.hide().catch(() => {})
  }
  // The page moves when the keyboard hides. So if a button is pressed, wait for its click.
  const isOnButton = (element: Element) => element.closest(buttonSelector) !== null
  window.addEventListener('pointerdown', ({ target }) => {
    if (target instanceof Element && !isOnButton(target)) hideKeyboardAfterTapOn(target)
  }, { capture: true })
  window.addEventListener('click', ({ target }) => {
    if (target instanceof Element && isOnButton(target)) hideKeyboardAfterTapOn(target)
  }, { capture: true })
}

function scrollToFocusedField() {
  const focusedElement = document.activeElement
  if (focusedElement?.matches(formFieldSelector)) focusedElement.scrollIntoView({ block: 'nearest' })
}

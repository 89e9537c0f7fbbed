// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test } from 'vitest'
import { effectScope } from 'vue'
import { popModal, pushModal } from '@/stores/modals'
import { scrollWithKeys } from './scrollWithKeys'

let scope = effectScope()
beforeEach(() => {
  document.body.innerHTML = `<nav><a href="#">Home</a><button>More</button></nav>
    <main tabindex="-1"><div class="page" style="overflow-y: auto"><input><p tabindex="-1">Words</p></div></main>`
  // happy-dom computes no layout. These sizes make the page count as scrollable, since 2000 > 500
  // + 1.
  Object.defineProperties(page(), {
    scrollHeight: { value: 2000 }, clientHeight: { value: 500 }, clientWidth: { value: 300 },
  })
  scope = effectScope()
  scope.run(scrollWithKeys)
})
// Stopping the scope removes the window listeners. Otherwise, those of earlier tests would handle
// the keys as well.
afterEach(() => scope.stop())

const page = () => document.querySelector('.page') as HTMLElement

function press(where: string, key: string) {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
  document.querySelector(where)?.dispatchEvent(event)
  // The handler prevents the default only when it scrolls the page itself, so this tells whether
  // it took the key.
  return event.defaultPrevented
}

test.each([
  ['a page that has just been opened', 'main', ' ', true],
  ['a link in the menu', 'nav a', 'PageDown', true],
  ['a button', 'nav button', ' ', false],
  ['a button', 'nav button', 'ArrowDown', true],
  ['an input field', 'input', 'End', false],
  ['text in a scrollable element', 'p', ' ', false],
  ['a page', 'main', 'a', false],
])('with the focus on %s (%s), the key "%s" scrolls the page: %s', (_, where, key, handed) => {
  expect(press(where, key)).toBe(handed)
})

test('keys don\'t scroll the page behind a sheet', () => {
  const sheet = {}
  pushModal(sheet)
  expect(press('main', ' ')).toBe(false)
  // The modal stack is shared by the tests, so a sheet left in it would block the keys in later
  // ones.
  popModal(sheet)
})

// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test } from 'vitest'
import { effectScope } from 'vue'
import { popModal, pushModal } from '@/stores/modals'
import { scrollWithKeys } from './scrollWithKeys'

let scope = effectScope()
beforeEach(() => {
  document.body.innerHTML = `<nav><a href="#">Home</a><button>More</button></nav>
    <main tabindex="-1"><div class="page" style="overflow-y: auto"><input><p tabindex="-1">Words</p></div></main>`
  Object.defineProperties(page(), {
    scrollHeight: { value: 2000 }, clientHeight: { value: 500 }, clientWidth: { value: 300 },
  })
  scope = effectScope()
  scope.run(scrollWithKeys)
})
afterEach(() => scope.stop())

const page = () => document.querySelector('.page') as HTMLElement

function press(where: string, key: string) {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
  document.querySelector(where)?.dispatchEvent(event)
  return event.defaultPrevented
}

test.each([
  ['a page that one has just come to', 'main', ' ', true],
  ['a link of the menu', 'nav a', 'PageDown', true],
  ['a button, which the space bar presses', 'nav button', ' ', false],
  ['a button, which no arrow presses', 'nav button', 'ArrowDown', true],
  ['a field', 'input', 'End', false],
  ['what scrolls by itself', 'p', ' ', false],
  ['any other key', 'main', 'a', false],
])('the keys that scroll are handed to the page from %s', (_, where, key, handed) => {
  expect(press(where, key)).toBe(handed)
})

test('the page behind a sheet stays where it is', () => {
  const sheet = {}
  pushModal(sheet)
  expect(press('main', ' ')).toBe(false)
  popModal(sheet)
})

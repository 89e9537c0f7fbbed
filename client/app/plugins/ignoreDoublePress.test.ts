// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { isSecondPress } from '@/utils/browser/isSecondPress'
import { ignoreDoublePress } from './ignoreDoublePress'

test('ignores the second press of a double press if it lands on another button', () => {
  ignoreDoublePress()
  const clickedButtons: string[] = []
  const button = (name: string) => {
    const element = document.createElement('button')
    // Clicks are dispatched on this child and bubble up, as when somebody presses the icon in a
    // button.
    element.innerHTML = '<i></i>'
    element.addEventListener('click', () => clickedButtons.push(name))
    document.body.append(element)
    return (detail: number) => element.firstElementChild?.dispatchEvent(new MouseEvent('click', { detail, bubbles: true }))
  }
  const [first, next] = [button('first'), button('next')]
  first(1)
  first(2)
  // The third press of a quick row lands on another button than the second, so it is ignored. The
  // fourth stays on that button and counts, and so does a new row that starts at 1.
  next(3)
  expect(clickedButtons).toEqual(['first', 'first'])
  next(4)
  next(1)
  expect(clickedButtons).toEqual(['first', 'first', 'next', 'next'])
})

test('a key that is held down doesn\'t press other buttons, and switches a choice only once', () => {
  ignoreDoublePress()
  document.body.innerHTML = '<button></button><button></button><button aria-pressed="true"></button>'
  const [first, next, choice] = document.querySelectorAll('button') as unknown as [Element, Element, Element]
  // The result of `dispatchEvent` is false if the plugin cancelled the key press, and true if it
  // went through.
  const counts = (target: Element, repeat: boolean) =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', repeat, bubbles: true, cancelable: true }))
  expect([counts(first, false), counts(first, true), counts(next, true), counts(next, false)])
    .toEqual([true, true, false, true])
  // Holding the key may repeat a plain button, but would keep switching one with `aria-pressed`.
  expect([counts(choice, false), counts(choice, true)]).toEqual([true, false])
})

/**
 * The label belongs to the field, so clicking it also clicks the field. The row holds text and a
 * button, so that a press can move within the same row.
 */
const page = '<a></a><button></button><label for="field"></label><ul><li><b></b><button></button></li></ul><input id="field">'
/** Start time of each pair of touches in milliseconds, one minute apart. */
let minute = 0

// The defaults lie exactly on the limits: 500 ms and 24 pixels still make a double press, 501 ms
// or 25 pixels don't. `isSecond` tells whether the timing and distance fit, `counts` whether the
// click gets through, so a second press on the same button is true for both.
test.each([
  { second: 'a button in the place of a link', on: ['a', 'button'], counts: false },
  { second: 'the friend beneath a book', on: ['button', 'label'], counts: false },
  { second: 'the row beneath a button', on: ['button', 'b'], counts: false },
  { second: 'a button after a label, which sends its field a click', on: ['label', 'button'], counts: false },
  { second: 'the same button', on: ['button', 'button'], counts: true },
  { second: 'the button of the same row', on: ['b', 'li button'], counts: true },
  { second: 'another button, too late for a double press', on: ['a', 'button'], after: 501, isSecond: false, counts: true },
  { second: 'another button, too far away for a double press', on: ['a', 'button'], away: 25, isSecond: false, counts: true },
  { second: 'a button after a touch that only scrolled', on: ['', 'button'], isSecond: false, counts: true },
])('whether a second touch on $second counts: $counts', ({ on: [first = '', second = ''], after = 500, away = 24, isSecond = true, counts }) => {
  ignoreDoublePress()
  document.body.innerHTML = page
  // Moves on far enough that the last touch of one case can't pair with the first touch of the
  // next.
  minute += 60_000
  const touch = (selector: string, timeStamp: number, clientX: number) => {
    const down = new PointerEvent('pointerdown', { pointerType: 'touch', clientX, bubbles: true })
    // `timeStamp` is read-only and set by the browser, so the event gets a property of its own
    // that hides it. `defineProperty` returns the event, ready to dispatch.
    document.body.dispatchEvent(Object.defineProperty(down, 'timeStamp', { value: timeStamp }))
    // Both clicks have a `detail` of 1, so the count can't reveal the pair; time and position of
    // the touches have to.
    const click = new MouseEvent('click', { detail: 1, bubbles: true, cancelable: true })
    // An empty selector sends no click after the touch, as when a finger scrolls.
    const isHeard = selector && document.querySelector(selector)?.dispatchEvent(click)
    return [isSecondPress(click), isHeard]
  }
  touch(first, minute, 100)
  // By default the touches are at 100 and 124 pixels, half a second apart.
  expect(touch(second, minute + after, 100 + away)).toEqual([isSecond, counts])
})

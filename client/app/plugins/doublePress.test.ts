// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { doublePress } from './doublePress'

test('the second press of two reaches what the first one reached, and nothing that took its place', () => {
  doublePress()
  const heard: string[] = []
  const button = (name: string) => {
    const element = document.createElement('button')
    // The clicks start on this child, so they must be judged by the button around it.
    element.innerHTML = '<i></i>'
    element.addEventListener('click', () => heard.push(name))
    document.body.append(element)
    return (detail: number) => element.firstElementChild?.dispatchEvent(new MouseEvent('click', { detail, bubbles: true }))
  }
  const [first, next] = [button('first'), button('next')]
  first(1)
  first(2)
  // A click's `detail` counts the presses in a quick row. The third lands on another button and is
  // dropped, while the fourth follows it on the same button and is heard, as is a new first press.
  next(3)
  expect(heard).toEqual(['first', 'first'])
  next(4)
  next(1)
  expect(heard).toEqual(['first', 'first', 'next', 'next'])
})

test('a key that is held presses only what it was pressed on, and switches that once', () => {
  doublePress()
  document.body.innerHTML = '<button></button><button></button><button aria-pressed="true"></button>'
  const [first, next, choice] = document.querySelectorAll('button') as unknown as [Element, Element, Element]
  // `dispatchEvent` returns false if a listener cancelled the event, so false means that the key
  // press was suppressed.
  const counts = (target: Element, repeat: boolean) =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', repeat, bubbles: true, cancelable: true }))
  expect([counts(first, false), counts(first, true), counts(next, true), counts(next, false)])
    .toEqual([true, true, false, true])
  // Repeats are allowed on a plain button, but a toggle would flip back and forth while the key is
  // held.
  expect([counts(choice, false), counts(choice, true)]).toEqual([true, false])
})

// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { focusPageHeading } from './focus'

beforeEach(() => { document.body.innerHTML = '<main><button>Back</button></main>' })

const focused = () => document.activeElement?.tagName
const nameArrives = () => document.querySelector('main')?.insertAdjacentHTML('beforeend', '<section><h1>Owls</h1></section>')

test('a page that is named after what it shows is begun at its name as soon as that is there', async () => {
  await focusPageHeading()
  // The focus on main is also the mark by which the observer later sees that the reader hasn't
  // moved on.
  expect(focused()).toBe('MAIN')
  nameArrives()
  await vi.waitFor(() => expect(focused()).toBe('H1'))
})

test('whoever has gone on meanwhile stays there', async () => {
  await focusPageHeading()
  // Now the active element is no longer main, so the observer disconnects at the next change and
  // leaves the focus alone.
  document.querySelector('button')?.focus()
  nameArrives()
  await new Promise(resolve => setTimeout(resolve, 20))
  expect(focused()).toBe('BUTTON')
})

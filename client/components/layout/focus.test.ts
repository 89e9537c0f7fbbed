// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { focusPageHeading } from './focus'

// There is no heading at first, so focusPageHeading has to settle for the main element and wait.
beforeEach(() => { document.body.innerHTML = '<main><button>Back</button></main>' })

const focused = () => document.activeElement?.tagName
const nameArrives = () => document.querySelector('main')?.insertAdjacentHTML('beforeend', '<section><h1>Owls</h1></section>')

test('the focus moves to the page heading as soon as it has loaded', async () => {
  await focusPageHeading()
  expect(focused()).toBe('MAIN')
  nameArrives()
  // The observer runs only after nameArrives has returned, so the check is repeated until it
  // passes.
  await vi.waitFor(() => expect(focused()).toBe('H1'))
})

test('the focus stays if the reader has moved it while the page was loading', async () => {
  await focusPageHeading()
  document.querySelector('button')?.focus()
  nameArrives()
  // Gives the observer time to act, since an immediate check couldn't notice a stolen focus.
  await new Promise(resolve => setTimeout(resolve, 20))
  expect(focused()).toBe('BUTTON')
})

// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { h, nextTick, ref } from 'vue'
import { createMemoryHistory, createRouter, RouterLink } from 'vue-router'
import Chip from './Chip.vue'
import HomeStepper from './HomeStepper.vue'
import { moveFocusWithArrows } from './moveFocusWithArrows'
import SearchBox from './SearchBox.vue'
import Stars from './Stars.vue'

// Mounts the form controls in happy-dom and sends them the events that a browser would send, then
// checks the emitted values, the displayed text or the focus. Most stepper tests go through a
// small parent that feeds emitted numbers back as the model, so they read the result from its
// value. Mounted components are removed after each test and real timers return, so that no pending
// repeat or fake clock reaches the next test.
enableAutoUnmount(afterEach)
afterEach(() => { vi.useRealTimers() })

/**
 * Plays the parent of a stepper. The render function reads the ref, so an emitted number comes
 * back as modelValue with the next render, as it would with v-model.
 */
function stepper(start: number, props = {}) {
  const value = ref(start)
  const wrapper = mount(() => h(HomeStepper, {
    ...props, modelValue: value.value, 'onUpdate:modelValue': (next: number) => { value.value = next },
  }))
  const [less, more] = wrapper.findAll('button')
  return { value, less, more, input: wrapper.get('input') }
}

/**
 * With a step of 5, wrapping down from 0 lands on 55, while a typed number may still be 59.
 */
const minutes = { max: 59, step: 5, wrap: true, pad: 2 }

// With a step of 5, the buttons go to the next multiple instead of adding a fixed amount: 57 goes
// down to 55, and 7 goes to 5 or 10. Without wrapping, 10 stays at its maximum. With it, going up
// from 57 passes 59 and ends at 0.
test.for([
  [{ max: 10 }, 10, 9, 10],
  [{ max: 10, wrap: true }, 10, 9, 0],
  [{ max: 10, wrap: true }, 0, 10, 1],
  [minutes, 57, 55, 0],
  [minutes, 0, 55, 5],
  [minutes, 7, 5, 10],
] as const)('a stepper with %o at %i goes down to %i and up to %i', async ([props, start, below, above]) => {
  const down = stepper(start, props)
  await down.less?.trigger('keydown', { key: 'Enter' })
  // Needs a stepper of its own, since the first one has already moved away from the start.
  const up = stepper(start, props)
  await up.more?.trigger('keydown', { key: ' ' })
  expect([down.value.value, up.value.value]).toEqual([below, above])
})

test('a held step button accelerates until it is released', async () => {
  vi.useFakeTimers()
  const { value, more } = stepper(0)
  const after = async (time: number) => {
    await vi.advanceTimersByTimeAsync(time)
    return value.value
  }
  await more?.trigger('pointerdown', { button: 0 })
  // The first step comes at once and the second after 380 ms, so 379 ms still show 1. Each further
  // delay is 0.8 times the last, which puts the next steps at about 684, 927, 1122, 1277, 1402 and
  // 1502 ms. That makes 4 at 1000 ms and 7 at 1480 ms.
  expect([await after(0), await after(379), await after(621), await after(480)]).toEqual([1, 1, 4, 7])
  await more?.trigger('pointerleave')
  expect(await after(2000)).toBe(7)
})

// A pointer already steps on pointerdown, so the click that ends the same press must not step
// again, while a click without a press of its own must. The third and the last row differ only in
// pointerup, which shows whether the mouse was released on the button.
test.each([
  { pressed: 'by a screen reader', events: ['click'], steps: 1 },
  { pressed: 'by a finger', events: ['pointerdown', 'pointerup', 'pointerleave', 'click'], steps: 1 },
  { pressed: 'by a mouse that left it for a while', events: ['pointerdown', 'pointerleave', 'wait', 'pointerup', 'click'], steps: 1 },
  { pressed: 'by a mouse, then by a screen reader', events: ['pointerdown', 'pointerup', 'click', 'click'], steps: 2 },
  { pressed: 'by a screen reader after a mouse was let go elsewhere', events: ['pointerdown', 'pointerleave', 'wait', 'click'], steps: 2 },
])('a step button takes one step per press ($pressed)', async ({ events, steps }) => {
  const { value, more } = stepper(0)
  let timeStamp = 0
  for (const name of events) {
    timeStamp += name === 'wait' ? 2000 : 1
    const event = new PointerEvent(name, { detail: 1 })
    // The time stamp of an event is read-only, so an own property has to hide it. A wait is just a
    // jump of 2000 in these stamps, and no timer is advanced for it.
    more?.element.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }))
    await nextTick()
  }
  expect(value.value).toBe(steps)
})

test('a stepper keeps typed text when another property changes', async () => {
  const caption = ref('of … pages')
  const wrapper = mount(() => h(HomeStepper, { modelValue: 0, caption: caption.value }))
  const input = wrapper.get('input')
  input.element.value = '50'
  // No change event follows, so the text is still a draft and the parent keeps passing 0.
  // Rendering the new caption must not write that 0 over it.
  await input.trigger('input')
  caption.value = 'of 340 pages'
  await nextTick()
  expect(input.element.value).toBe('50')
})

test('a stepper with allowAboveMax emits typed numbers above its maximum at once', async () => {
  const { value, input } = stepper(9, { max: 470, allowAboveMax: true })
  // Fires input but not change, so 520 has to be emitted while the reader is still typing.
  await input.setValue('520')
  expect(value.value).toBe(520)
})

test('the first press on the number of a stepper selects it, and the next one places the caret', async () => {
  // Elements can take the focus only while they are in the document.
  const element = mount(HomeStepper, { props: { modelValue: 20 }, attachTo: document.body }).get('input').element
  const press = () => {
    element.dispatchEvent(new MouseEvent('mousedown'))
    element.focus()
    element.setSelectionRange(1, 1) // Browsers place the caret where the reader presses.
    element.dispatchEvent(new MouseEvent('mouseup'))
    return [element.selectionStart, element.selectionEnd]
  }
  expect([press(), press()]).toEqual([[0, 2], [1, 1]])
})

test('leaving a stepper ends the editing, even if the typed number is the same as before', async () => {
  const { value, input, more } = stepper(22)
  // Typing the same number leaves the model unchanged, so no update from the parent can end the
  // editing. If blur didn't end it either, the step would start from the typed 22 and give 23.
  await input.setValue('22')
  await input.trigger('blur')
  value.value = 7
  await nextTick()
  await more?.trigger('keydown', { key: 'Enter' })
  expect(value.value).toBe(8)
})

test('a stepper rounds typed numbers down and limits them to its range', async () => {
  const { value, input } = stepper(9, minutes)
  expect(input.element.value).toBe('09')
  const typed: [number, string][] = []
  for (const text of ['7', '75', '1.5', '-3', 'none', '']) {
    await input.setValue(text)
    await input.trigger('change')
    typed.push([value.value, input.element.value])
  }
  // All texts go into one stepper, so 0 for a text without digits shows that the previous 3 isn't
  // kept. A typed 7 isn't moved to a multiple of 5, and the minus sign of -3 is dropped.
  expect(typed).toEqual([[7, '07'], [59, '59'], [1, '01'], [3, '03'], [0, '00'], [0, '00']])
})

test('a search field emits each letter, even if the on-screen keyboard is still composing the word', async () => {
  const wrapper = mount(SearchBox, { props: { label: 'Search', modelValue: '' } })
  // The composition is never ended here. A plain v-model on an input would hold the text back
  // until then.
  await wrapper.get('input').trigger('compositionstart')
  await wrapper.get('input').setValue('du')
  expect(wrapper.emitted('update:modelValue')).toEqual([['du']])
})

test('readers can give half stars by keyboard and by pointer', async () => {
  const stars = (value?: number) => mount(Stars, { props: { value, editable: true } })
  const key = async (value: number | undefined, name: string) => {
    const wrapper = stars(value)
    await wrapper.trigger('keydown', { key: name })
    return wrapper.emitted('change')?.[0]?.[0]
  }
  // Half a star is the least that the keys give, even without a rating, and 5 is the most. Tab
  // emits nothing, so it can still leave the stars.
  expect(await Promise.all([key(undefined, 'ArrowLeft'), key(5, 'ArrowUp'), key(3, 'ArrowDown'), key(3, 'Tab')]))
    .toEqual([0.5, 5, 2.5, undefined])

  const wrapper = stars(3.5)
  expect(wrapper.findAll('.stars > span').map(star => star.classes().join())).toEqual(['full', 'full', 'full', 'half', ''])
  const second = wrapper.findAll('.stars > span')[1]
  // There is no layout in happy-dom, so the star gets a place by hand: it reaches from 100 to 120,
  // with its middle at 110. A click at 109 gives the half star, and one at 110 the whole.
  if (second) second.element.getBoundingClientRect = () => new DOMRect(100, 0, 20, 20)
  await second?.trigger('click', { clientX: 109 })
  await second?.trigger('click', { clientX: 110 })
  expect(wrapper.emitted('change')).toEqual([[1.5], [2]])

  const shown = mount(Stars, { props: { value: 3 } })
  await shown.get('span > span').trigger('click')
  expect(shown.emitted('change')).toBeUndefined()
})

test('a chip with an address is a link', () => {
  const routes = [{ path: '/stamps', component: { render: () => null } }]
  const plugins = [createRouter({ history: createMemoryHistory(), routes })]
  const hrefOf = (props: object) => mount(Chip, { props, global: { plugins } }).attributes('href')
  expect(hrefOf({ as: RouterLink, to: '/stamps' })).toBe('/stamps')
  expect(hrefOf({ as: 'a', href: 'https://ruvo.example' })).toBe('https://ruvo.example')
})

// Radio buttons wrap around, so the third key moves from c to a. In tabs, up and down leave the
// focus where it is.
test.each([
  ['radio buttons', 'radiogroup', 'radio', ['b', 'c', 'a', 'c', 'b', 'b']],
  ['tabs (left and right only)', 'tablist', 'tab', ['a', 'b', 'b', 'b', 'a', 'a']],
])('arrow keys move the focus through %s without pressing them', (_, groupRole, role, expected) => {
  const press = vi.fn()
  const group = mount(() => h('div', { role: groupRole, onKeydown: moveFocusWithArrows }, ['a', 'b', 'c'].map(id =>
    h('button', { id, role, onClick: press }))), { attachTo: document.body })
  group.get<HTMLElement>('#a').element.focus()
  const reached = ['ArrowDown', 'ArrowRight', 'ArrowDown', 'ArrowUp', 'ArrowLeft', 'Tab'].map(key => {
    // The event must bubble, because the listener is on the group and finds its buttons through
    // currentTarget.
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    return document.activeElement?.id
  })
  expect(reached).toEqual(expected)
  expect(press).not.toHaveBeenCalled()
})

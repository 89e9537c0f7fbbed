// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { h, nextTick, reactive } from 'vue'
import BottomSheet from './BottomSheet.vue'
import Popover from './Popover.vue'

enableAutoUnmount(afterEach)
// Timeouts and animation frames advance only on request, so the tests can check the moment just
// before and just after a delay.
beforeEach(() => { vi.useFakeTimers() })
afterEach(() => { vi.useRealTimers() })

/**
 * Covers just the part of happy-dom's window that is needed here, because the DOM's own Window
 * type doesn't have it.
 */
interface DetachedWindow { happyDOM: { setViewport: (size: { width: number }) => void } }
const resizeTo = (width: number) => (window as unknown as DetachedWindow).happyDOM.setViewport({ width })

/**
 * Sets the width before mounting, because it decides the form: 390 gives a sheet, 1280 a side
 * panel. The open prop stays true after a close event, and closed() counts these events up to the
 * moment of the call.
 */
function openSheet(width: number, props = {}) {
  resizeTo(width)
  const wrapper = mount(BottomSheet, {
    props: { open: true, label: 'Sort', ...props },
    slots: { default: '<p>Title</p><input><i data-nodrag>=</i>' },
    attachTo: document.body,
    global: { stubs: { transition: true } },
  })
  const sheet = wrapper.get<HTMLElement>('[role=dialog]')
  return { wrapper, sheet, closed: () => wrapper.emitted('close')?.length ?? 0 }
}

/**
 * Defines the time and the coordinates as own properties, because a plain Event has no touches and
 * its timeStamp is read-only. The event is cancelable and returned, so that callers can see from
 * defaultPrevented whether a handler has claimed it.
 */
function fire(target: Element, type: string, time: number, details: object) {
  const event = new Event(type, { bubbles: true, cancelable: true })
  Object.defineProperties(event, Object.getOwnPropertyDescriptors({ timeStamp: time, ...details }))
  target.dispatchEvent(event)
  return event
}

/** Drags a finger through these heights, with `pace` milliseconds between them, and releases it. */
function dragThrough(target: Element, heights: number[], pace = 100) {
  const at = (y: number) => ({ touches: [{ clientY: 300 + y }] })
  fire(target, 'touchstart', 0, at(0))
  const moves = heights.map((y, index) => fire(target, 'touchmove', (index + 1) * pace, at(y)))
  // Lets the pending animation frame write the transform, which has to be read before touchend
  // clears or replaces it.
  vi.advanceTimersByTime(20)
  const { transform } = target.closest<HTMLElement>('[role=dialog]')?.style ?? {}
  // The late time doesn't make the drag slower, because the speed is measured at the last move and
  // not at the release.
  fire(target, 'touchend', 1000, { touches: [] })
  return { transform, taken: moves.at(-1)?.defaultPrevented }
}

// Each row holds the finger's distances from its start, the milliseconds between moves, the
// transform before the release and whether the sheet closes. In the last row the final step covers
// 13 pixels in 20 milliseconds, or 0.65 per millisecond, which is above the limit of 0.6 although
// 20 pixels are far below 90.
test.for([
  ['5 pixels, which don\'t move it', [5], 100, '', false],
  ['6 pixels', [6], 100, 'translateY(6px)', false],
  ['up first, which scrolls its content', [-7, 50, 200], 100, '', false],
  ['down and then up', [10, -40], 100, 'translateY(0px)', false],
  ['slowly by 90 pixels', [45, 90], 200, 'translateY(90px)', false],
  ['slowly by 91 pixels', [45, 91], 200, 'translateY(91px)', true],
  ['quickly by 20 pixels', [7, 20], 20, 'translateY(20px)', true],
] as const)('a sheet closes only after being dragged down far or fast: %s', ([, heights, pace, transform, closes]) => {
  const { sheet, closed } = openSheet(390)
  const drag = dragThrough(sheet.get('p').element, [...heights], pace)
  expect(drag).toEqual({ transform, taken: transform !== '' })

  // Closing is delayed by 120 milliseconds after the release, so one millisecond earlier no row
  // may have emitted anything.
  vi.advanceTimersByTime(119)
  expect(closed()).toBe(0)
  vi.advanceTimersByTime(200)
  expect(closed()).toBe(closes ? 1 : 0)

  // The parent hasn't closed the sheet, so it moves back.
  if (closes) vi.advanceTimersByTime(1000)
  // A sheet that slides back drops its transition after 220 milliseconds, and 319 have passed by
  // now even without the extra second.
  expect(sheet.element.style).toMatchObject({ transform: '', transition: '' })
})

test('scrolled content, fields and draggable rows don\'t move the sheet, but its grip does', () => {
  const { sheet } = openSheet(390)
  // 50 pixels in 100 milliseconds are 0.5 per millisecond, too short and too slow to close, so the
  // same sheet can be dragged again for the next part.
  const follows = (part: string) => dragThrough(sheet.get(part).element, [50]).taken
  expect(['p', 'input', '[data-nodrag]', '.grip'].map(follows)).toEqual([true, false, false, true])
  // In scrolled content a finger moving down has to scroll back up first, so only the grip may
  // still drag the sheet.
  sheet.element.scrollTop = 40
  expect(['p', '.grip'].map(follows)).toEqual([false, true])
})

test('a dragged sheet moves back even if the touched element is removed', () => {
  const { sheet } = openSheet(390)
  const { element } = sheet.get('p')
  const touches = [{ clientY: 300 }]
  fire(element, 'touchstart', 0, { touches })
  fire(element, 'touchmove', 100, { touches: [{ clientY: 350 }] })
  vi.advanceTimersByTime(20)
  element.remove()
  // The removed element has no parent to bubble to, so this event reaches just the listeners on
  // the element itself.
  fire(element, 'touchend', 500, { touches: [] })
  expect(sheet.element.style.transform).toBe('')
})

// Each row holds the pointer type, the distances from the start as x and y, the milliseconds
// between moves and the expected number of close events. With a width of 400, 30% are 120 pixels,
// hence 121 and 119. The short swipe covers its last 30 pixels in 20 milliseconds.
test.for([
  ['more than 30% of its width', 'touch', [[60, 0], [121, 0]], 200, 1],
  ['less than 30% of its width', 'touch', [[60, 0], [119, 0]], 200, 0],
  ['short but fast', 'touch', [[10, 0], [40, 0]], 20, 1],
  ['down', 'touch', [[20, 30], [60, 90]], 200, 0],
  ['left', 'touch', [[-60, 0], [-200, 0]], 20, 0],
  ['with a mouse', 'mouse', [[60, 0], [300, 0]], 20, 0],
] as const)('a side panel closes only after a long or fast touch swipe to the right: %s', async ([, pointerType, way, pace, closes]) => {
  const { sheet, closed } = openSheet(1280)
  // happy-dom computes no layout, so the width that the 30% refer to has to be supplied.
  Object.defineProperty(sheet.element, 'offsetWidth', { value: 400 })
  // The made-up events belong to no real pointer that could be captured.
  sheet.element.setPointerCapture = () => {}
  fire(sheet.element, 'pointerdown', 0, { pointerType, clientX: 900, clientY: 300 })
  way.forEach(([x, y], index) => {
    fire(sheet.element, 'pointermove', (index + 1) * pace, { pointerType, clientX: 900 + x, clientY: 300 + y })
  })
  fire(sheet.element, 'pointerup', 1000, { pointerType })
  await nextTick()
  expect(closed()).toBe(closes)
  // A swipe that closes nothing must not leave the panel shifted. The fallback covers a style
  // object without this property.
  if (!closes) expect(sheet.element.style.translate ?? '').toBe('')
})

test('a double tap on the opening button leaves the sheet open, and a later press outside closes it', () => {
  const { wrapper, closed } = openSheet(390)
  const scrim = wrapper.get('.scrim').element
  const pressAfter = (ms: number) => {
    fire(scrim, 'click', performance.now() + ms, {})
    return closed()
  }
  // The clock stands still between the presses, so the numbers count from the opening. The results
  // are running totals, which means that only the third press closes the sheet.
  expect([pressAfter(0), pressAfter(300), pressAfter(600)]).toEqual([0, 0, 1])
})

test('the content of a popover ignores presses that begin in the first 350 milliseconds', () => {
  const wrapper = mount(Popover, {
    props: { open: true, label: 'Menu' }, slots: { default: '<button />' }, attachTo: document.body,
  })
  const button = wrapper.get('button').element
  // Looks for the inline style on the button and its ancestors, so it doesn't matter which element
  // around the content blocks the presses.
  const ignoresPresses = () => !!button.closest('[style*="pointer-events: none"]')
  vi.advanceTimersByTime(349)
  expect(ignoresPresses()).toBe(true)
  vi.advanceTimersByTime(1)
  expect(ignoresPresses()).toBe(false)

  // An ignored touch hits the popover itself. If it ends later, the browser would click the button.
  const endsWithClick = (target: Element) => !fire(target, 'touchend', 400, {}).defaultPrevented
  // False means that the touch was cancelled and no click follows. That is expected for the
  // popover itself, while a touch on the button must still click.
  expect([wrapper.get('[role=dialog]').element, button].map(endsWithClick)).toEqual([false, true])
})

test('an open sheet becomes a dialog or side panel when the window gets wider', async () => {
  const { wrapper, sheet } = openSheet(390)
  const formAt = async (width: number) => {
    resizeTo(width)
    await nextTick()
    // Joining the matches makes the test fail if two forms apply at once. The same element is
    // asked each time, so the sheet has to keep it when its form changes.
    return ['sheet', 'dialog', 'panel'].filter(form => sheet.classes(`as-${form}`)).join()
  }
  expect([await formAt(390), await formAt(1099), await formAt(1100)]).toEqual(['sheet', 'dialog', 'panel'])
  await wrapper.setProps({ dialog: true })
  expect(await formAt(1100)).toBe('dialog')
})

test('Tab keeps the focus in the top overlay, and Escape closes only that overlay and returns the focus', async () => {
  resizeTo(390)
  const open = reactive({ popover: false, sheet: false })
  const wrapper = mount(() => [
    h('button', { id: 'opener' }),
    h(Popover, {
      open: open.popover, label: 'Menu', anchor: document.querySelector<HTMLElement>('#inside'),
      onClose: () => { open.popover = false },
    }, () => [h('a', { href: '#', id: 'first' }), h('a', { href: '#', id: 'second' })]),
    h(BottomSheet, { open: open.sheet, label: 'Sheet', onClose: () => { open.sheet = false } }, () => [
      h('button', { id: 'inside' }), h('button', { id: 'last' }), h('button', { tabindex: -1 }),
    ]),
  ], { attachTo: document.body, global: { stubs: { transition: true } } })

  // The popover has no id, so its label identifies it when it has the focus itself.
  const focused = () => document.activeElement?.id || document.activeElement?.getAttribute('aria-label')
  const press = async (key: string) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    // A dispatched Tab doesn't move the focus in the way a real key press does, so a change comes
    // from the overlay's own handler.
    document.activeElement?.dispatchEvent(event)
    await nextTick()
  }
  // The opener needs the focus before the sheet opens, or the last Escape would have nothing to
  // return it to.
  wrapper.get<HTMLElement>('#opener').element.focus()

  open.sheet = true
  await nextTick()
  expect(focused()).toBe('inside')
  // The button after this one has a tabindex of -1, so Tab must treat this one as the last stop
  // and go round to the first.
  wrapper.get<HTMLElement>('#last').element.focus()
  await press('Tab')
  expect(focused()).toBe('inside')

  open.popover = true
  await nextTick()
  expect(focused()).toBe('Menu')
  wrapper.get<HTMLElement>('#second').element.focus()
  await press('Tab')
  expect(focused()).toBe('first')
  await press('Escape')
  expect(open).toEqual({ popover: false, sheet: true })
  // The popover was opened while this button had the focus, so the focus goes back into the sheet
  // and not to the opener outside.
  expect(focused()).toBe('inside')
  await press('Escape')
  expect(open.sheet).toBe(false)
  expect(focused()).toBe('opener')
})

test.for([
  ['the first control', '<button id="first" /><button />', 'first'],
  ['the first control that deletes nothing', '<button data-removes /><button id="other" />', 'other'],
  ['the sheet itself if there is no other control', '<button disabled /><button data-removes />', 'sheet'],
  ['the chosen control', '<div role="tablist"><button role="tab" /><button role="tab" aria-selected="true" id="chosen" /></div>', 'chosen'],
] as const)('an opening sheet focuses %s', async ([, content, start]) => {
  mount(BottomSheet, {
    props: { open: true, label: 'Sort' }, attrs: { id: 'sheet' }, slots: { default: content }, attachTo: document.body,
  })
  // The focus is checked a tick after mounting, when the sheet has had time to choose its first
  // control.
  await nextTick()
  expect(document.activeElement?.id).toBe(start)
})

// Nothing has the focus before this sheet opens, so there is no control to return it to.
test('a sheet that opened together with its page moves the focus to the page heading when it closes', async () => {
  const sheet = reactive({ open: true, label: 'Choose' })
  mount(() => h('main', [h('h1', 'Plan'), h(BottomSheet, sheet, () => h('button'))]), { attachTo: document.body })
  await nextTick()
  expect(document.activeElement?.tagName).toBe('BUTTON')
  sheet.open = false
  // The first tick renders the closed sheet, the second lets the focus reach the heading.
  await nextTick()
  await nextTick()
  expect(document.activeElement?.textContent).toBe('Plan')
})

test('Shift+Tab on the first radio group of a dialog moves the focus to the end of the dialog', async () => {
  const wrapper = mount(BottomSheet, {
    props: { open: true, label: 'Why' },
    slots: { default: '<input type="radio" name="a"><input type="radio" name="a" id="chosen" checked><button id="send" />' },
    attachTo: document.body,
  })
  await nextTick()
  const { element } = wrapper.get<HTMLElement>('#chosen')
  // A radio group is a single stop for Tab, at its checked button. This button therefore counts as
  // the first stop although another input precedes it, and Shift+Tab has to go round to the end.
  element.focus()
  element.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', shiftKey: true, bubbles: true }))
  expect(document.activeElement?.id).toBe('send')
})

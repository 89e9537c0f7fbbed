// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import BarChart from './BarChart.vue'
import RingProgress from './RingProgress.vue'

// The second number is the circumference. A value of 32/33 would give about 106.7, but stops at
// 100 to keep the gap visible. Values up to 0 draw no arc, and those above 1 a full ring.
test.each([
  [-1, []],
  [0, []],
  [0.5, ['55.0 110.0']],
  [32 / 33, ['100.0 110.0']],
  [1, ['110.0 110.0']],
  [1.7, ['110.0 110.0']],
])('a progress ring of %s has the dashes %j', (value, dashes) => {
  const arcs = mount(RingProgress, { props: { value } }).findAll('[stroke-dasharray]')
  expect(arcs.map(arc => arc.attributes('stroke-dasharray'))).toEqual(dashes)
})

test('all bars of a chart share a scale, and the smallest stays visible', () => {
  const bars = [{ values: [8, 4], label: 'a' }, { values: [0.01, 0], label: 'b', top: '' }]
  const heights = (max?: number) =>
    mount(BarChart, { props: { bars, label: 'Hours', height: 80, max } }).findAll('i').map(({ element }) => element.style.height)

  // The largest value, 8, fills 80 pixels, so 0.01 would get 0.1 pixels and is raised to 2. A real
  // 0 stays at 0.
  expect(heights()).toEqual(['80px', '40px', '2px', '0px'])
  // A given max sets the scale even if a value exceeds it: 20 pixels per unit make 160 for 8.
  expect(heights(4)).toEqual(['160px', '80px', '2px', '0px'])
  const chart = mount(BarChart, { props: { bars, label: 'Hours' } })
  expect([chart.text(), chart.attributes('aria-description')]).toEqual(['8ab', 'a: 8 and 4, b: 0.01 and 0'])
})

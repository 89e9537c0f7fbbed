// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import type { Book } from '@contract/records'
import PollBuilder from './PollBuilder.vue'

test('removing a book by keyboard moves the focus to the button for adding one', async () => {
  const books = ['Emma', 'Dracula'].map(title => ({ id: title, title }) as Book)
  // The update handler plays the parent: it passes the remaining books back as a prop, without
  // which the list would stay at two.
  const builder = mount(PollBuilder, {
    props: { busy: false, modelValue: books, 'onUpdate:modelValue': left => builder.setProps({ modelValue: left }) },
    attachTo: document.body,
  })
  const [remove] = builder.findAll<HTMLElement>('li button')
  remove?.element.focus()
  await remove?.trigger('click')
  // The focused button leaves the page only when the list renders again, so wait for that before
  // comparing.
  await nextTick()
  expect([builder.findAll('li').length, document.activeElement]).toEqual([1, builder.get('.pair > button').element])
  builder.unmount()
})

// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { nextTick } from 'vue'
import type { Book, Club } from '@contract/records'
import ClubHead from './ClubHead.vue'
import PollBuilder from './PollBuilder.vue'

enableAutoUnmount(afterEach)

test('whoever came to a club before its name was known goes on to the name', async () => {
  const page = document.createElement('main')
  // A `main` element takes focus from a script only with a tabindex. Without it, `page.focus()`
  // would leave the focus on the body.
  page.tabIndex = -1
  document.body.append(page)
  page.focus()
  const head = mount(ClubHead, {
    props: { club: null, failed: false }, global: { stubs: { BackButton: true } }, attachTo: page,
  })
  // The heading gets its name only now, after mounting, so focus has to move on this change of
  // props.
  await head.setProps({ club: { name: 'Owls', members: [], membersCount: 1, visibility: 'public' } as unknown as Club })
  await flushPromises()
  expect(document.activeElement?.textContent).toBe('Owls')
})

test('whoever takes out a book by keyboard goes on at the button for another one', async () => {
  const books = ['Emma', 'Dracula'].map(title => ({ id: title, title }) as Book)
  const builder = mount(PollBuilder, {
    props: { busy: false, modelValue: books, 'onUpdate:modelValue': left => builder.setProps({ modelValue: left }) },
    attachTo: document.body,
  })
  const [remove] = builder.findAll<HTMLElement>('li button')
  // `trigger` only dispatches the click event and doesn't move the focus as a real press would, so
  // the button is focused first.
  remove?.element.focus()
  await remove?.trigger('click')
  await nextTick()
  // Emma's row is gone together with its focused button, which leaves Dracula as the one item.
  expect([builder.findAll('li').length, document.activeElement]).toEqual([1, builder.get('.pair > button').element])
})

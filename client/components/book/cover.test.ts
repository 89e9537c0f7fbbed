// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { nextTick } from 'vue'
import { useUiStore } from '@/stores/ui'
import Cover from './Cover.vue'

// Each test gets new stores, so the `online` flag that one test changes doesn't reach the next.
beforeEach(() => setActivePinia(createPinia()))

function show(src: string | null, tint?: string) {
  const cover = mount(Cover, { props: { src, tint, width: 56 }, slots: { default: 'drawn' } })
  const image = () => cover.find('img')
  return {
    cover,
    image,
    drawn: () => cover.text() === 'drawn',
    async load() {
      // The test fires `load` itself, so it first makes `currentSrc` match the requested picture.
      // `configurable` allows another call on the same element with a different address.
      Object.defineProperty(image().element, 'currentSrc', { value: image().attributes('src'), configurable: true })
      await image().trigger('load')
    },
  }
}

test('a cover picture fades in the first time, and appears at once later', async () => {
  const first = show('/api/covers/1')
  expect(first.drawn()).toBe(true)
  await first.load()
  // Loading alone doesn't remove the drawn cover. It stays under the picture until the transition
  // has ended.
  expect(first.drawn()).toBe(true)
  await first.image().trigger('transitionend')
  expect(first.drawn()).toBe(false)

  // A new component with the same address starts settled, so the knowledge that it has loaded
  // outlives the first component.
  const second = show('/api/covers/1')
  expect(second.drawn()).toBe(false)
  expect(second.image().classes()).toContain('settled')

  await second.cover.setProps({ src: '/api/covers/2' })
  expect(second.drawn()).toBe(true)
})

test('a book whose cover picture fails has a generated cover until its picture changes', async () => {
  const { cover, image, drawn } = show('/api/covers/lost', '#7C3D6C')
  expect(cover.find('.late').exists()).toBe(true)
  await image().trigger('error')
  expect([drawn(), image().exists(), cover.find('.late').exists()]).toEqual([true, false, false])

  await cover.setProps({ src: '/api/covers/other' })
  // The detour over another address is needed, since setting the same `src` again would change no
  // prop.
  await cover.setProps({ src: '/api/covers/lost' })
  expect(image().exists()).toBe(true)
})

test('a cover picture that failed offline loads when the connection returns', async () => {
  const { cover, image, drawn, load } = show('/api/covers/tunnel', '#7C3D6C')
  const ui = useUiStore()
  const goes = async (online: boolean) => {
    ui.online = online
    await nextTick()
  }
  // The first retry fails as well, so the next reconnect tries again.
  for (const _ of ['once', 'twice']) {
    await goes(false)
    await image().trigger('error')
    expect(image().exists()).toBe(false)
    await goes(true)
    expect([image().exists(), drawn(), cover.find('.late').exists()]).toEqual([true, true, false])
  }
  // This error happens while online, so nothing retries it until `online` changes again. Setting
  // it to true alone would be no change, hence the step offline first.
  await image().trigger('error')
  await nextTick()
  expect(image().exists()).toBe(false)

  await goes(false)
  await goes(true)
  await load()
  expect([image().classes(), drawn(), cover.find('.late').exists()]).toEqual([['appearing'], true, false])
})

// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useUiStore } from '@/stores/ui'
import * as files from './engine/files'
import type { ShareFormat } from './engine/formats'
import ShareComposer from './ShareComposer.vue'

enableAutoUnmount(afterEach)
beforeEach(() => {
  // Keeps the output quiet while pictures fail on purpose.
  vi.spyOn(console, 'error').mockReturnValue()
  // Makes the store that a test reads the same one that the component uses.
  setActivePinia(createPinia())
  // The URL contains the type of the blob, which `render` below sets to the format. The address of
  // a preview thus tells which drawing it shows.
  vi.spyOn(URL, 'createObjectURL').mockImplementation(png => `blob:${(png as Blob).type}`)
  vi.spyOn(URL, 'revokeObjectURL').mockReturnValue()
})

/** Mounts a composer whose pictures are finished, or fail, when the test calls `finish()` or `fail()`. */
function composer(props: { ready?: boolean, formats?: ShareFormat[] } = {}) {
  // One entry for each call of `render`, in the order of the calls, whether or not it has
  // finished.
  const drawn: (Record<'finish' | 'fail', () => Promise<unknown>> & { format: ShareFormat, scale: number })[] = []
  const render = (format: ShareFormat, _theme: string, scale: number) =>
    new Promise<HTMLCanvasElement>((resolve, reject) => {
      // Stands in for the only canvas method given to the component, and answers at once with an
      // empty blob.
      const toBlob = (give: (png: Blob) => void) => give(new Blob([], { type: format }))
      // Returns the flushed promises, so that a test awaiting `finish` continues only after the
      // component has reacted to the picture.
      const finish = () => {
        resolve({ toBlob } as unknown as HTMLCanvasElement)
        return flushPromises()
      }
      const fail = () => {
        reject(new Error('no network'))
        return flushPromises()
      }
      drawn.push({ format, scale, finish, fail })
    })
  const wrapper = mount(ShareComposer, { props: { render, filename: 'ruvo-badge-hours', ...props } })
  const button = (name: string) => wrapper.get<HTMLButtonElement>(`[data-testid="share-${name}"]`)
  return { wrapper, drawn, button, picture: () => wrapper.find('img').attributes()?.src }
}

test('the preview shows the last chosen format, even if an older picture is finished later', async () => {
  const { wrapper, drawn, picture } = composer()
  await flushPromises()
  // The first tab is skipped because its format is already drawn on mounting.
  for (const tab of wrapper.findAll('[role="tab"]').slice(1)) {
    await tab.trigger('click')
    await flushPromises()
  }
  expect(drawn.map(({ format }) => format)).toEqual(['story', 'post', 'square'])
  // The preview is drawn at about 0.62 of the full size, whereas saving uses a scale of 1.
  expect(drawn[0]?.scale).toBeCloseTo(2 * 336 / 1080)

  // The newest drawing finishes first and the oldest last, so a composer that simply showed the
  // latest result would end with the story.
  await drawn[2]?.finish()
  await drawn[0]?.finish()
  expect(picture()).toBe('blob:square')
})

test('the composer draws no picture until the page is ready', async () => {
  const { wrapper, drawn, button } = composer({ ready: false, formats: ['post'] })
  await flushPromises()
  expect([drawn.length, button('save').element.disabled, button('share').element.disabled]).toEqual([0, true, true])
  // With a single format there is nothing to choose, so the tabs are left out.
  expect(wrapper.find('[role="tablist"]').exists()).toBe(false)

  await wrapper.setProps({ ready: true })
  await flushPromises()
  // Saving is possible as soon as the page is ready, although the preview is still unfinished.
  expect([drawn.length, button('save').element.disabled]).toEqual([1, false])
})

test('a failed preview is reported and can be retried, and the previous one stays visible', async () => {
  const { wrapper, drawn, picture } = composer()
  await flushPromises()
  // No picture is visible yet, so this failure appears as an alert with a button, which starts the
  // second drawing.
  await drawn[0]?.fail()
  await wrapper.get('[role="alert"] button').trigger('click')
  await drawn[1]?.finish()
  expect([wrapper.find('[role="alert"]').exists(), picture()]).toEqual([false, 'blob:story'])

  // A changed version causes a third drawing. As a picture is already visible, its failure gives a
  // toast and leaves that picture in place.
  await wrapper.setProps({ version: 'other' })
  await drawn[2]?.fail()
  expect([picture(), useUiStore().toasts.map(({ key }) => key)]).toEqual(['blob:story', ['shareImage.failed']])
})

test('the composer saves the full picture with its format in the file name, and reports the result', async () => {
  // The first save succeeds and the second is rejected, so the loop below covers both results.
  const save = vi.spyOn(files, 'saveImageFile').mockResolvedValueOnce(true).mockRejectedValueOnce(new Error('full'))
  const { drawn, button } = composer()
  for (let time = 1; time <= 2; time++) {
    await button('save').trigger('click')
    await flushPromises()
    expect(button('save').attributes('aria-busy')).toBe('true')
    // The last entry is the drawing for the file. The preview is an entry of its own that never
    // finishes here, so saving must not wait for it.
    expect(drawn.at(-1)?.scale).toBe(1)
    await drawn.at(-1)?.finish()
  }
  expect(save.mock.lastCall?.[1]).toBe('ruvo-badge-hours-story.png')
  expect(useUiStore().toasts.map(({ key }) => key)).toEqual(['shareImage.saved', 'shareImage.failed'])
  // The button must be released after a failure, too, or saving couldn't be tried again.
  expect(button('save').attributes('aria-busy')).toBeUndefined()
})

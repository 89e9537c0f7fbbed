/*
 * Checks that a cached width is measured again after fonts load, using a fake document whose
 * measured width the test changes.
 */
import { expect, test, vi } from 'vitest'
import { computed, nextTick } from 'vue'

test.each(['Chromium', 'WebKit'])('measures a text again after its font has loaded in %s', async browser => {
  let width = 90
  let resolveFont = () => {}
  const loaded = new Promise<void>(resolve => { resolveFont = resolve })
  const fonts = Object.assign(new EventTarget(), {
    forEach(handleFont: (font: { loaded: Promise<void> }) => void) {
      // A font that fails to load must not cause an unhandled rejection.
      handleFont({ loaded: Promise.reject(new Error('This font is not installed.')) })
      handleFont({ loaded })
    },
  })
  const canvas = { getContext: () => ({ measureText: () => ({ width }) }) }
  vi.stubGlobal('document', { fonts, createElement: () => canvas })
  // The module registers its font listeners while loading, so it needs a fresh import after the
  // stub.
  vi.resetModules()
  const { textWidth } = await import('./textWidth')
  const titleWidth = computed(() => textWidth('Emma', '15px Georgia'))
  expect(titleWidth.value).toBe(90)

  width = 80
  if (browser === 'WebKit') resolveFont()
  else fonts.dispatchEvent(new Event('loadingdone'))
  // Promise callbacks run later, unlike the event's listener.
  await nextTick()
  expect(titleWidth.value).toBe(80)
})

import { expect, test, vi } from 'vitest'
import { computed } from 'vue'

test('measures a text again after its font has loaded', async () => {
  let width = 90
  const fonts = new EventTarget()
  const canvas = { getContext: () => ({ measureText: () => ({ width }) }) }
  vi.stubGlobal('document', { fonts, createElement: () => canvas })
  const { textWidth } = await import('./textWidth')
  const titleWidth = computed(() => textWidth('Emma', '15px Georgia'))
  expect(titleWidth.value).toBe(90)

  width = 80
  fonts.dispatchEvent(new Event('loadingdone'))
  expect(titleWidth.value).toBe(80)
})

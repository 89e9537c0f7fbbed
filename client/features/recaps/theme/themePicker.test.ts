/*
 * Tests the theme picker against a fake server that answers when the test tells it to. That leaves
 * time to choose another theme while the first request is still open.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { effectScope } from 'vue'
import type { CurrentUser } from '@contract/records'
import { useAuthStore } from '@/stores/auth'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import { useThemePicker } from './useThemePicker'

beforeEach(() => {
  setActivePinia(createPinia())
  useAuthStore().me = { id: 'mara', settings: { theme: 'basis' } } as CurrentUser
})

test('choosing a theme while another is being saved only previews it, and a refused theme is rolled back', async () => {
  const server = fakeServer()
  const picker = effectScope().run(useThemePicker)
  const shown = () => [picker?.selected.value, picker?.inUse.value]
  // The saved theme is already `basis`, so this choice sends no request.
  picker?.select('basis')
  picker?.select('cozy')
  picker?.select('horror')
  // `cozy` is in use before the server has answered, while `horror` is just a preview.
  expect(shown()).toEqual(['horror', 'cozy'])
  expect(server.calls.map(({ body }) => body)).toEqual([{ theme: 'cozy' }])

  server.call('PATCH /me/settings').refuse('internal', 500)
  await flushPromises()
  // The refusal restores the saved theme, but the preview stays on the last choice.
  expect(shown()).toEqual(['horror', 'basis'])
  expect(useUiStore().toasts.map(({ kind }) => kind)).toEqual(['error'])
})

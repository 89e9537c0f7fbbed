/*
 * Opens pages as effect scopes for a signed-in reader and ends sessions through the
 * `readerChanged` event, to check who gets an unfinished text back.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { effectScope, ref } from 'vue'
import type { CurrentUser } from '@contract/records'
import { useAuthStore } from './auth'
import { readerChanged } from './events'
import { restoreAfterSignIn } from './restoreAfterSignIn'

test('restores input after an expired session only for the same reader', async () => {
  setActivePinia(createPinia())
  const restoreInput = restoreAfterSignIn<string>()
  const openPage = (id: string) => {
    useAuthStore().me = { id } as CurrentUser
    const [page, text] = [effectScope(), ref('')]
    page.run(() => restoreInput(text))
    return { page, text }
  }
  const endSession = async (writer: string) => {
    const { page, text } = openPage(writer)
    text.value = 'half a thought'
    // The listener that copies the text was registered in the page's scope, so the event comes
    // before the scope stops.
    await readerChanged.trigger()
    page.stop()
  }
  await endSession('mara')
  expect(openPage('mara').text.value).toBe('half a thought')
  await endSession('mara')
  expect(openPage('jonas').text.value).toBe('')
  // Jonas's visit has discarded the kept text, since every opening clears it.
  expect(openPage('mara').text.value).toBe('')
})

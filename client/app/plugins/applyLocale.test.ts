// @vitest-environment happy-dom
import { promiseTimeout } from '@vueuse/core'
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { localePlugin } from './applyLocale'

/**
 * The mock factory is moved above the imports, so the function it returns has to be hoisted too.
 * By default every language loads with empty texts.
 */
const loadMessages = vi.hoisted(() => vi.fn(async () => ({})))
vi.mock('@/i18n/catalogs', () => ({ loadMessages }))

test('uses the reader\'s language, or the device\'s if none is set', async () => {
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['nl-BE', 'en'])
  const setting = ref<string | null>()
  const language = () => document.documentElement.lang

  loadMessages.mockRejectedValueOnce(new TypeError('The texts got lost on the way.'))
  localePlugin(() => setting.value)
  // The language attribute is set at once from the current locale, before the failed load has
  // settled. A later retry gets the default mock and succeeds.
  expect(language()).toBe('en')
  await vi.waitFor(() => expect(language()).toBe('nl'))

  setting.value = 'de'
  await vi.waitFor(() => expect(language()).toBe('de'))

  // Without a setting the device's list counts again, where 'nl-BE' resolves to 'nl'.
  setting.value = null
  await vi.waitFor(() => expect(language()).toBe('nl'))
})

test('retries a language that failed to load, even if the previous one has loaded', async () => {
  vi.useFakeTimers()
  const lost = async () => { throw new TypeError('The texts got lost on the way.') }
  const late = async () => { await promiseTimeout(5000); return {} }
  // The one-off answers are used up in order: one that takes five seconds, then two failures.
  // Further calls get the default, so 'pl' needs more than one retry.
  loadMessages.mockImplementationOnce(late).mockImplementationOnce(lost).mockImplementationOnce(lost)
  const setting = ref('fr')
  localePlugin(() => setting.value)
  setting.value = 'pl'
  await vi.advanceTimersByTimeAsync(10_000)
  expect(document.documentElement.lang).toBe('pl')
})

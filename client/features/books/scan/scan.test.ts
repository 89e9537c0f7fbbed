// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { scanBarcode } from '@/core/phone/barcodes'
import { isNative } from '@/core/platform'
import { fakeServer } from '@/testing/fakeServer'
import { useScanner } from './useScanner'

// Vitest hoists these calls above the imports, so useScanner already gets the mocked modules.
vi.mock('@/core/phone/barcodes')
vi.mock('@/core/platform')

beforeEach(() => { setActivePinia(createPinia()) })

/**
 * Mounts a small component, since useScanner registers onMounted and so needs a component's setup.
 * isNative is set first, because the mounted hook reads it to choose between the phone's scanner
 * and the video.
 */
async function openScanner({ onPhone = false } = {}) {
  vi.mocked(isNative).mockReturnValue(onPhone)
  let scanner: ReturnType<typeof useScanner> | undefined
  // play resolves at once, so that starting the camera doesn't depend on real playback.
  const video = ref(Object.assign(document.createElement('video'), { play: () => Promise.resolve() }))
  const page = mount({ setup: () => { scanner = useScanner(video) }, template: '<i />' })
  // Lets the work started by onMounted run as far as it can before a test looks at the state.
  await flushPromises()
  if (!scanner) throw new Error('The page was not set up.')
  return { page, ...scanner }
}

// Each row has a name, the scanner's result, whether the ISBN is marked invalid, and the number of
// lookups. A cancelled scan gives null and isn't an error, unlike a barcode that was read but
// refused.
test.for([
  ['cancelled scan', null, false, 0],
  ['other barcode', '5901234123457', true, 0],
  ['ISBN', '9789023400011', false, 1],
] as const)('a book is looked up only for a scanned ISBN: %s', async ([_, code, invalid, calls]) => {
  const server = fakeServer({ 'GET /books/search?q=9789023400011&limit=1': { results: [] } })
  vi.mocked(scanBarcode).mockResolvedValue(code)
  const { cameraState, hasNativeScanner, isIsbnInvalid, phase, scanAgain } = await openScanner({ onPhone: true })
  // The server's empty result list turns a lookup into 'missing'. Without a lookup, the phase
  // stays 'scan'.
  expect([cameraState.value, hasNativeScanner.value, isIsbnInvalid.value, phase.value]).toEqual(['off', true, invalid, calls ? 'missing' : 'scan'])
  expect(server.calls).toHaveLength(calls)

  // Forgets the scan made while mounting, so that the count covers just scanAgain.
  vi.mocked(scanBarcode).mockClear()
  await scanAgain()
  expect(scanBarcode).toHaveBeenCalledOnce()
})

test('a failed ISBN lookup is reported and can be retried', async () => {
  const server = fakeServer()
  const { typedIsbn, lookUpTypedIsbn, phase, errorCode, lookUp } = await openScanner()
  // The hyphens and the small x are normalized away: the request below asks for 080442957X.
  typedIsbn.value = '0-8044-2957-x'
  lookUpTypedIsbn()
  server.call('GET /books/search?q=080442957X&limit=1').dropConnection()
  await flushPromises()
  expect([phase.value, errorCode.value]).toEqual(['failed', 'offline'])

  // Without an argument, lookUp repeats the ISBN kept from the failed attempt.
  void lookUp()
  server.call('GET /books/search?q=080442957X&limit=1').answer({ results: [{ id: 'w' }] })
  await flushPromises()
  expect(phase.value).toBe('found')
})

test('the camera is released if the reader allows it only after leaving the page', async () => {
  const track = { stop: vi.fn(), addEventListener: vi.fn() }
  // Replaced by the promise's resolve function once the camera is requested, so that the test can
  // grant permission after unmounting.
  let allow: (stream: unknown) => void = () => {}
  const getUserMedia = () => new Promise(resolve => { allow = resolve })
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
  const { page } = await openScanner()
  page.unmount()
  allow({ getTracks: () => [track], getVideoTracks: () => [track] })
  await flushPromises()
  expect(track.stop).toHaveBeenCalled()
})

/*
 * Checks the barcode scanner with a camera that shows a barcode, with a stubbed browser reader,
 * and without camera access. The two camera tests call allowCamera before they open the scanner,
 * because it wraps the browser's camera function to record the tracks. They then follow the
 * scanner to a found book, an unknown one or a failed lookup, and read the recorded states to
 * confirm that the camera stops when the reader leaves.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { isbnOnCamera } from './support/barcodeVideo'
import { e2e, connectToCameraBrowser } from './support/e2e'
import { signUp } from './support/reader'

connectToCameraBrowser()

/** Grants access to the camera. Returns a function that reads the state of each camera track. */
async function allowCamera(page: Page) {
  await page.context().grantPermissions(['camera'])
  // An init script runs in every new document before the app's own code, so the wrapper is there
  // when the app first asks for the camera. A full page load starts again with an empty list.
  await page.addInitScript(() => {
    const tracks: MediaStreamTrack[] = []
    // The function needs its original object as "this". Calling it unbound would throw an error.
    const getUserMedia = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async constraints => {
      const stream = await getUserMedia(constraints)
      tracks.push(...stream.getTracks())
      return stream
    }
    Object.assign(window, { cameras: () => tracks.map(track => track.readyState) })
  })
  // Passed as a string, since TypeScript doesn't know the global function that the init script
  // adds.
  return () => page.evaluate('cameras()')
}

e2e('finds the book with a scanned barcode, or offers a form for adding it', async ({ page }) => {
  const call = await signUp(page, 'scanner')
  const cameraStates = await allowCamera(page)
  await page.goto('/search')
  await page.getByRole('link', { name: 'Scan barcode' }).click()
  await page.getByTestId('scan-missing').getByText(`ISBN ${isbnOnCamera} is not in Ruvo yet.`).waitFor()
  await page.getByRole('link', { name: 'Add it yourself' }).click()

  await page.getByTestId('manual-save').click()
  await page.getByText('Enter an author.').waitFor()
  // One track was opened, and it must have ended once the reader left the scanner for the form.
  expect(await cameraStates()).toEqual(['ended'])
  await page.getByTestId('manual-title').fill('The Harbour Light')
  await page.getByTestId('manual-author').fill('Ada Quill')
  await page.getByTestId('manual-save').click()
  await page.getByText('The Harbour Light is on your shelf').waitFor()
  await page.waitForURL('/book/*')
  const [{ id }] = await call('GET', '/library')
  // Removes the book from the shelf again, so that the second scan finds a known book that can
  // still be added.
  await call('DELETE', `/library/${id}`)

  await page.goBack()
  await page.getByTestId('scan-add').click()
  // Starts listening before the click, or the request could be gone before anyone waits for it.
  const added = page.waitForRequest(request => request.method() === 'POST' && request.url().endsWith('/api/library'))
  await page.getByTestId('add-reading').click()
  expect((await added).postDataJSON()).toMatchObject({ status: 'reading', scanned: true })
  await page.getByTestId('scan-found').getByText('On your shelf').waitFor()
  expect(await page.locator(':focus').textContent(), 'the focus moves to the link that replaces the button').toContain('View')
  await page.getByRole('button', { name: 'Close' }).click()
  await page.getByTestId('search-input').waitFor()
  // Going back opened the camera a second time. Both tracks are in one list because no full page
  // load came between them.
  expect(await cameraStates()).toEqual(['ended', 'ended'])
})

e2e('uses the browser\'s own barcode reader, and retries a failed lookup', async ({ page }) => {
  await signUp(page, 'detector')
  const cameraStates = await allowCamera(page)
  await page.addInitScript(() => {
    const barcodes = ['5901234123457', '9789023400028']
    class BarcodeDetector {
      static getSupportedFormats = async () => ['ean_13']
      /**
       * Hands out one barcode per call and an empty list after the second. The first code lacks
       * the 978 or 979 prefix of an ISBN, so the scanner has to pass over it and continue.
       */
      detect = async () => barcodes.splice(0, 1).map(rawValue => ({ rawValue }))
    }
    Object.assign(window, { BarcodeDetector })
  })
  const rateLimited = { status: 429, json: { code: 'rate_limited' } }
  await page.route('**/api/books/search*', route => route.fulfill(rateLimited), { times: 1 })

  await page.goto('/scan')
  await page.getByTestId('scan-failed').waitFor()
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByTestId('scan-missing').getByText('9789023400028').waitFor()
  // The camera is still live while the result is shown, and ends when the scanner is closed.
  expect(await cameraStates()).toEqual(['live'])
  await page.getByRole('button', { name: 'Close' }).click()
  await page.waitForURL('/home')
  expect(await cameraStates()).toEqual(['ended'])
})

e2e('checks a typed ISBN if there is no camera', async ({ page }) => {
  await signUp(page, 'isbntyper')
  await page.goto('/scan')
  await page.getByText('No camera available').waitFor()
  // The last digit is wrong. With weights 1 and 3 in turn, the first twelve digits add up to 89,
  // so the check digit should be 1 instead of 2.
  await page.getByTestId('scan-isbn').fill('9789023400012')
  await page.keyboard.press('Enter')
  await page.getByText('This is not a valid ISBN.').waitFor()
})

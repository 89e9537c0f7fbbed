/*
 * Checks what happens to an import file before its upload, and the summary of books waiting for
 * another attempt. The encoding tests turn readable text into bytes of a known encoding and expect
 * `decodeText` to recover it from the letters alone.
 */
import { expect, test } from 'vitest'
import { decodeText, importPercent, importRetrySummary, isImportTooLarge, looksLikeExport } from './importChecks'

test('checks an import file before the upload', () => {
  expect([isImportTooLarge(2_093_056), isImportTooLarge(2_093_057)]).toEqual([false, true])
  expect(looksLikeExport('Book Id,Title,Author\r\n1,Emma,Austen', 'goodreads')).toBe(true)
  expect(looksLikeExport('Title,Authors,Read Status\n', 'storygraph')).toBe(true)
  expect(looksLikeExport('Name\nTitle,Author', 'goodreads')).toBe(false)
  // A lone carriage return also ends the header line, so the columns after it don't count.
  expect(looksLikeExport('Name\rTitle,Author', 'goodreads')).toBe(false)
  // Pending and retrying books are both unfinished: (8 - 1 - 1) / 8 is 75 percent.
  expect(importPercent({ total: 8, pending: 1, retrying: 1 })).toBe(75)
})

test('shows the time of the next import attempt only if all times are known and in the future', () => {
  const now = new Date('2025-03-07T12:00:00Z')
  const job = (nextAttemptAt: string | null) => ({ status: 'retrying', retrying: 2, nextAttemptAt }) as const
  const next = (...jobs: ReturnType<typeof job>[]) => importRetrySummary(jobs, now)
  expect(next()).toBeNull()
  expect(next(job('2025-03-07T14:00:00Z'), job('2025-03-07T13:00:00Z')))
    .toEqual({ n: 4, next: new Date('2025-03-07T13:00:00Z') })
  expect(next(job('2025-03-07T14:00:00Z'), job(null))).toEqual({ n: 4, next: null })
  // An attempt time in the past is dropped, but its books still count.
  expect(next(job('2025-03-07T11:00:00Z'))).toEqual({ n: 2, next: null })
})

test.each([
  ['utf-8', 'Misérables, Żeromski'],
  ['windows-1252', 'Les Misérables, À la recherche, 30 m³'],
  ['windows-1252', 'Cien años; ¿Quién?; España'],
  ['windows-1252', 'Die Bücher, süß & für 5 £'],
  ['macintosh', 'Die Gefährten; Misérables'],
  ['windows-1250', 'Żeromski, Stefan'],
  ['windows-1250', 'Świat się śmieje'],
  ['windows-1250', 'Opowieść, młyn, Gdańsk'],
])('recognises the encoding %s by the letters in the file: %s', (form, text) => {
  expect(decodeText(encode(text, form))).toBe(text)
})

test.each(['Les Misérables, Żeromski', 'Les Mis\uFFFDrables, \uFFFDeromski'])(
  'reads a file with one broken character as UTF-8 if it has two valid ones: %s', text => {
    const brokenCharacter = 0xC3
    const bytes = new Uint8Array([...new TextEncoder().encode(text), brokenCharacter])
    expect(decodeText(bytes.buffer)).toBe(`${text}\uFFFD`)
  })

/** Encodes a text. Browsers can decode older encodings than UTF-8, but not write them. */
function encode(text: string, form: string): ArrayBuffer {
  if (form === 'utf-8') return new TextEncoder().encode(text).buffer
  // Decodes each of the 256 bytes alone, so that a letter's position in the list is its byte. This
  // works only for encodings with one byte per letter.
  const letters = Array.from({ length: 256 }, (_, code) => new TextDecoder(form).decode(new Uint8Array([code])))
  return new Uint8Array([...text].map(letter => letters.indexOf(letter))).buffer
}

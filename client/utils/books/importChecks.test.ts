import { expect, test } from 'vitest'
import type { Locale } from '@contract/keys'
import { decodeText, importPercent, importRetrySummary, isImportTooLarge, looksLikeExport } from './importChecks'

test('an import is checked before it is sent', () => {
  expect([isImportTooLarge(2_093_056), isImportTooLarge(2_093_057)]).toEqual([false, true])
  expect(looksLikeExport('Book Id,Title,Author\r\n1,Emma,Austen', 'goodreads')).toBe(true)
  expect(looksLikeExport('Title,Authors,Read Status\n', 'storygraph')).toBe(true)
  expect(looksLikeExport('Name\nTitle,Author', 'goodreads')).toBe(false)
  expect(importPercent({ total: 8, pending: 1, retrying: 1 })).toBe(75)
})

test('the next attempt is named only when every one is known and to come', () => {
  const now = new Date('2025-03-07T12:00:00Z')
  const job = (nextAttemptAt: string | null) => ({ status: 'retrying', retrying: 2, nextAttemptAt }) as const
  const next = (...jobs: ReturnType<typeof job>[]) => importRetrySummary(jobs, now)
  expect(next()).toBeNull()
  expect(next(job('2025-03-07T14:00:00Z'), job('2025-03-07T13:00:00Z')))
    .toEqual({ n: 4, next: new Date('2025-03-07T13:00:00Z') })
  expect(next(job('2025-03-07T14:00:00Z'), job(null))).toEqual({ n: 4, next: null })
  expect(next(job('2025-03-07T11:00:00Z'))).toEqual({ n: 2, next: null })
})

test('reads a file that isn’t UTF-8 as Windows writes it', () => {
  const read = (locale: Locale, ...codes: number[]) => decodeText(new Uint8Array(codes).buffer, locale)
  expect(read('fr', 0x4d, 0x69, 0x73, 0xe9, 0x72)).toBe('Misér')
  expect(read('pl', 0xaf, 0x65, 0x72)).toBe('Żer')
  expect(read('pl', 0x4d, 0x69, 0x73, 0xc3, 0xa9, 0x72)).toBe('Misér')
})

/*
 * Checks the ISBN helpers with accepted and rejected texts, covering hyphens, a lower-case `x` and
 * empty input.
 */
import { expect, test } from 'vitest'
import { isBookEan, isbnForms, isValidIsbn } from './isbn'

test.each([
  ['978-0-306-40615-7', true], ['9780306406158', false], ['0-8044-2957-x', true], ['0804429578', false],
  ['', false], ['X804429570', false],
])('recognises whether %s is an ISBN: %s', (text, valid) => expect(isValidIsbn(text)).toBe(valid))

test('accepts only barcodes of books', () => {
  expect(isBookEan('9780306406157')).toBe(true)
  expect(isBookEan('978-0306406157')).toBe(false)
  // The check digit is correct (the weighted sum is 90), so only the missing 978 or 979 prefix
  // rejects it.
  expect(isBookEan('4006381333931')).toBe(false)
})

test('returns the short and the long form of an ISBN', () => {
  const forms = { isbn13: '9780804429573', isbn10: '080442957X' }
  expect(isbnForms('0-8044-2957-X')).toEqual(forms)
  expect(isbnForms('9780804429573')).toEqual(forms)
  // A 979 number has no short form.
  expect(isbnForms('9791090636071').isbn10).toBeNull()
})

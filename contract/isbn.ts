/** Removes whitespace and hyphens, and converts to upper case. */
export function normalizeIsbn(text: string): string {
  return text.replace(/[\s-]/g, '').toUpperCase()
}

function weightedSum(digits: string, weightAt: (index: number) => number): number {
  const valueOf = (digit: string) => digit === 'X' ? 10 : Number(digit)
  return [...digits].reduce((sum, digit, index) => sum + valueOf(digit) * weightAt(index), 0)
}

const isbn13Weight = (index: number) => index % 2 ? 3 : 1
const isbn10Weight = (index: number) => 10 - index

/** Whether a text is an ISBN-13 or ISBN-10 with a correct check digit. */
export function isValidIsbn(text: string): boolean {
  const isbn = normalizeIsbn(text)
  if (/^\d{13}$/.test(isbn)) return weightedSum(isbn, isbn13Weight) % 10 === 0
  return /^\d{9}[\dX]$/.test(isbn) && weightedSum(isbn, isbn10Weight) % 11 === 0
}

/** Whether a scanned barcode belongs to a book. */
export function isBookEan(text: string): boolean {
  return /^97[89]\d{10}$/.test(text) && isValidIsbn(text)
}

/** Returns both forms of a valid ISBN. ISBNs that begin with 979 have no 10-digit form. */
export function isbnForms(text: string): { isbn13: string, isbn10: string | null } {
  const isbn = normalizeIsbn(text)
  const isShortForm = isbn.length !== 13
  if (isShortForm) return { isbn13: addIsbn13CheckDigit(`978${isbn.slice(0, 9)}`), isbn10: isbn }
  return { isbn13: isbn, isbn10: isbn.startsWith('978') ? addIsbn10CheckDigit(isbn.slice(3, 12)) : null }
}

function addIsbn13CheckDigit(digits: string): string {
  const checkDigit = (10 - weightedSum(digits, isbn13Weight) % 10) % 10
  return digits + checkDigit
}

function addIsbn10CheckDigit(digits: string): string {
  const checkDigit = (11 - weightedSum(digits, isbn10Weight) % 11) % 11
  return digits + (checkDigit === 10 ? 'X' : checkDigit)
}

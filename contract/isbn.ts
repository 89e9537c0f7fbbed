/** Removes whitespace and hyphens, and converts to upper case. */
export function normalizeIsbn(text: string): string {
  return text.replace(/[\s-]/g, '').toUpperCase()
}

function digitSum(digits: string, weight: (place: number) => number): number {
  return [...digits].reduce((sum, digit, place) => sum + (digit === 'X' ? 10 : Number(digit)) * weight(place), 0)
}

const ean13Weight = (place: number) => place % 2 ? 3 : 1

/** Whether a text is an ISBN-13 or ISBN-10 with a correct check digit. */
export function isValidIsbn(text: string): boolean {
  const isbn = normalizeIsbn(text)
  if (/^\d{13}$/.test(isbn)) return digitSum(isbn, ean13Weight) % 10 === 0
  return /^\d{9}[\dX]$/.test(isbn) && digitSum(isbn, place => 10 - place) % 11 === 0
}

/** Whether a scanned barcode belongs to a book. */
export function isBookEan(text: string): boolean {
  return /^97[89]\d{10}$/.test(text) && isValidIsbn(text)
}

/** Returns both forms of a valid ISBN. ISBNs that begin with 979 have no 10-digit form. */
export function isbnForms(text: string): { isbn13: string, isbn10: string | null } {
  const isbn = normalizeIsbn(text)
  if (isbn.length === 13) {
    return { isbn13: isbn, isbn10: isbn.startsWith('978') ? withCheckDigit10(isbn.slice(3, 12)) : null }
  }
  const body = `978${isbn.slice(0, 9)}`
  return { isbn13: body + (10 - digitSum(body, ean13Weight) % 10) % 10, isbn10: isbn }
}

function withCheckDigit10(body: string): string {
  const check = (11 - digitSum(body, place => 10 - place) % 11) % 11
  return body + (check === 10 ? 'X' : check)
}

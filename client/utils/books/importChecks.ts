import type { ImportSource } from '@contract/keys'
import type { ImportJob } from '@contract/records'

/** Maximum size of an import file. Exports are usually smaller, and the server accepts larger requests. */
const maxFileBytes = 2 * 1024 * 1024 - 4096

export const isImportTooLarge = (bytes: number) => bytes > maxFileBytes

/**
 * Decodes an import file. Spreadsheets often save files in an older encoding than UTF-8: Windows-1252,
 * Windows-1250 in Poland, or Mac Roman on a Mac. The letters in the text decide between them.
 */
export function decodeText(bytes: ArrayBuffer): string {
  const utf8Text = new TextDecoder('utf-8').decode(bytes)
  const windows1252Text = new TextDecoder('windows-1252').decode(bytes)
  if (isUtf8(utf8Text, windows1252Text)) return utf8Text
  const windows1250Text = new TextDecoder('windows-1250').decode(bytes)
  if (misreadMac.test(windows1250Text)) return new TextDecoder('macintosh').decode(bytes)
  const isPolish = countMatches(windows1250Text, surelyPolish) > countMatches(windows1250Text, misreadWestern)
  return isPolish ? windows1250Text : windows1252Text
}

const countMatches = (text: string, letters: RegExp) => text.match(letters)?.length ?? 0

/** Whether a file is in UTF-8. Damaged files may have some broken characters, but fewer than valid ones. */
function isUtf8(utf8Text: string, windows1252Text: string): boolean {
  // The decoder replaces broken characters with \uFFFD. If the file itself contains \uFFFD, Windows-1252 has ï¿½ there.
  const brokenCount = countMatches(utf8Text, /\uFFFD/g) - countMatches(windows1252Text, /ï¿½/g)
  const validCount = countMatches(utf8Text, /\P{ASCII}/gu) - brokenCount
  return brokenCount === 0 || brokenCount < validCount
}

/** The Mac letters ä, é, á, â, ã and õ inside a word, if read as Windows-1250. */
const misreadMac = /\p{Ll}[ŠŽ‡‰‹›]\p{Ll}/u
/**
 * Letters that must be Polish. In Windows-1252, ą, ł and ż are signs such as ¿, which don't touch a letter on that
 * side. In Polish, no vowel follows ć, ń, ś and ź.
 */
const surelyPolish = /[ąłĄŁŹŻ]\p{L}|\p{L}[ąłż]|[ćńśźĆŃŚŹ](?![aeiouyáéíóú])/gu
/** The letters à, è, ù, û, ï, ã, õ, å and ø, and ñ and œ before a vowel, if read as Windows-1250. */
const misreadWestern = /[ŕčůűďăőĺř]|[ńś][aeiouáéíóú]/giu

/** Whether the first line of a file looks like an export of the service, to avoid an upload that would fail. */
export function looksLikeExport(text: string, source: ImportSource): boolean {
  const [columns = ''] = text.slice(0, 2000).toLowerCase().split(/[\r\n]/)
  if (!columns.includes('title')) return false
  return source === 'goodreads' ? columns.includes('author') : /authors|read status/.test(columns)
}

/** Number of books that an import will add. */
export const importAddCount = (found: number, review: number) => found + review

export function importPercent({ total, pending, retrying }: Pick<ImportJob, 'total' | 'pending' | 'retrying'>): number {
  return total ? Math.round((total - pending - retrying) / total * 100) : 0
}

type RetryingJob = Pick<ImportJob, 'status' | 'retrying' | 'nextAttemptAt'>

export interface RetrySummary {
  /** Number of books that will be retried. */
  n: number
  /** Time of the next attempt. Null if it is past, or if the time of any attempt is unknown. */
  next: Date | null
}

export function importRetrySummary(jobs: readonly RetryingJob[], now = new Date()): RetrySummary | null {
  const retryingJobs = jobs.filter(({ status, retrying: bookCount }) => status === 'retrying' && bookCount > 0)
  if (retryingJobs.length === 0) return null
  const attemptTimes = retryingJobs.flatMap(job => job.nextAttemptAt ? Date.parse(job.nextAttemptAt) : [])
  const areAllTimesKnown = attemptTimes.length === retryingJobs.length
  const nextTime = Math.min(...attemptTimes)
  const isNextTimeKnown = areAllTimesKnown && nextTime > now.getTime()
  const totalBookCount = retryingJobs.reduce((sum, { retrying: bookCount }) => sum + bookCount, 0)
  return { n: totalBookCount, next: isNextTimeKnown ? new Date(nextTime) : null }
}

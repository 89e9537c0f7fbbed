import type { ImportSource } from '@contract/keys'
import type { ImportJob } from '@contract/records'

/** What the server accepts, less a little for what travels around the file. */
const largestFile = 2 * 1024 * 1024 - 4096

export const isImportTooLarge = (bytes: number) => bytes > largestFile

/**
 * Spreadsheets on Windows save another form than UTF-8, in which the é of Les Misérables is no letter. In Poland they
 * have yet another, for the ż of Żeromski, and on a Mac a third.
 */
export function decodeText(bytes: ArrayBuffer): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    const polish = new TextDecoder('windows-1250').decode(bytes)
    if (misreadMac.test(polish)) return new TextDecoder('macintosh').decode(bytes)
    const count = (letters: RegExp) => polish.match(letters)?.length ?? 0
    return count(surelyPolish) > count(misreadWestern) ? polish : new TextDecoder('windows-1252').decode(bytes)
  }
}

/** ä, é, á, â, ã and õ of a Mac within a word. */
const misreadMac = /\p{Ll}[ŠŽ‡‰‹›]\p{Ll}/u
/** Elsewhere ą, ł and ż are signs such as ¿, which touch no letter on that side. No vowel follows ć, ń, ś and ź. */
const surelyPolish = /[ąłĄŁŹŻ]\p{L}|\p{L}[ąłż]|[ćńśźĆŃŚŹ](?![aeiouyáéíóú])/gu
/** à, è, ù, û, ï, ã, õ, å and ø, and ñ and œ before a vowel. */
const misreadWestern = /[ŕčůűďăőĺř]|[ńś][aeiouáéíóú]/giu

/** Whether a file begins like the export of that service; spares the reader an upload that can only fail. */
export function looksLikeExport(text: string, source: ImportSource): boolean {
  const [columns = ''] = text.slice(0, 2000).toLowerCase().split(/\r?\n/)
  if (!columns.includes('title')) return false
  return source === 'goodreads' ? columns.includes('author') : /authors|read status/.test(columns)
}

/** How many books an import will add. */
export const importAddCount = (found: number, review: number) => found + review

export function importPercent({ total, pending, retrying }: Pick<ImportJob, 'total' | 'pending' | 'retrying'>): number {
  return total ? Math.round((total - pending - retrying) / total * 100) : 0
}

type RetryingJob = Pick<ImportJob, 'status' | 'retrying' | 'nextAttemptAt'>

export interface RetrySummary {
  /** How many books wait for another attempt. */
  n: number
  /** Null when that isn't known of all of them. */
  next: Date | null
}

export function importRetrySummary(jobs: readonly RetryingJob[], now = new Date()): RetrySummary | null {
  const waiting = jobs.filter(job => job.status === 'retrying' && job.retrying > 0)
  if (waiting.length === 0) return null
  const attempts = waiting.map(job => job.nextAttemptAt ? Date.parse(job.nextAttemptAt) : Number.NaN)
  const next = Math.min(...attempts)
  return {
    n: waiting.reduce((sum, job) => sum + job.retrying, 0),
    next: next > now.getTime() ? new Date(next) : null,
  }
}

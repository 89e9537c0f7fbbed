import { Readable } from 'node:stream'
import { setImmediate as yieldToEventLoop } from 'node:timers/promises'
import { parse } from 'csv-parse'
import { ApiError } from '../http/errors'

/** More than anybody reads. A file of empty lines would hold up everybody else. */
const maxLines = 20_000

/** The lines of a CSV file, the names of its columns first; null when it is none, or was broken off. */
export async function parseCsv(csv: string): Promise<string[][] | null> {
  const lines = await parseLines(csv)
  return lines && isTruncated(csv, lines) ? null : lines
}

/** The last line alone lacks values, and its end. Without them a book that was read would come onto the pile. */
function isTruncated(csv: string, [head = [], ...lines]: string[][]): boolean {
  const lastLine = lines.pop()
  if (!lastLine || !lines.length || /[\r\n]$/.test(csv)) return false
  const isComplete = (line: string[]) => line.length >= head.length
  return !isComplete(lastLine) && lines.every(isComplete)
}

async function parseLines(csv: string): Promise<string[][] | null> {
  // Where a comma stands in numbers, spreadsheets part values with semicolons.
  const hasSemicolons = /^[^\r\n,]*;/.test(csv)
  const lines = await splitLines(csv, hasSemicolons ? ';' : ',')
  if (!lines) return null
  const unsplitLines = lines.filter(line => line.length === 1 && line[0]?.includes(','))
  if (unsplitLines.length <= lines.length / 2) return lines
  // Such a spreadsheet has opened a file with commas, and saved each line as one value.
  const originalLines = await splitLines(csv, ';')
  return originalLines && splitLines(originalLines.map(line => line.join(';')).join('\n'), ',')
}

async function splitLines(csv: string, delimiter: string): Promise<string[][] | null> {
  const lines: string[][] = []
  const parser = Readable.from(slicesOf(Buffer.from(csv))).pipe(parse({
    // Quotes inside a value that has none around it are part of it: ="9780000000002".
    delimiter, bom: true, relaxQuotes: true, relaxColumnCount: true, skipEmptyLines: true,
  }))
  try {
    for await (const line of parser) {
      lines.push(line as string[])
      if (lines.length > maxLines + 1) break
    }
  } catch {
    return null
  }
  if (lines.length > maxLines + 1) throw new ApiError('too_large')
  return lines
}

/** Short, since lines of two letters take as long as any: an answer to somebody else needs many turns. */
const sliceSize = 1024

async function* slicesOf(bytes: Buffer) {
  for (let start = 0; start < bytes.length; start += sliceSize) {
    yield bytes.subarray(start, start + sliceSize)
    await yieldToEventLoop()
  }
}

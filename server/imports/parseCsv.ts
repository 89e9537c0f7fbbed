import { Readable } from 'node:stream'
import { setImmediate as yieldToEventLoop } from 'node:timers/promises'
import { parse } from 'csv-parse'
import { ApiError } from '../http/errors'

/** More books than anybody reads. Longer files would block other requests. */
const maxLinesWithHeader = 20_001

/** Returns the lines of a CSV file, including its header, or null if the file is invalid or truncated. */
export async function parseCsv(csv: string): Promise<string[][] | null> {
  const lines = await parseLines(csv)
  return lines && isTruncated(csv, lines) ? null : lines
}

/** Whether the last line was cut off. Without its status, a finished book would be added to the TBR. */
function isTruncated(csv: string, [head = [], ...lines]: string[][]): boolean {
  const lastLine = lines.pop()
  if (!lastLine || !lines.length || /[\r\n]$/.test(csv)) return false
  const isComplete = (line: string[]) => line.length >= head.length
  return !isComplete(lastLine) && lines.every(isComplete)
}

async function parseLines(csv: string): Promise<string[][] | null> {
  // In countries with decimal commas, spreadsheets separate values with semicolons.
  const hasSemicolons = /^[^\r\n,]*;/.test(csv)
  const lines = await splitLines(csv, hasSemicolons ? ';' : ',')
  if (!lines) return null
  const unsplitLines = lines.filter(line => line.length === 1 && line[0]?.includes(','))
  const areMostSplit = unsplitLines.length <= lines.length / 2
  if (areMostSplit) return lines
  // Spreadsheets that treat commas as text save each original line as a single value.
  const savedLines = await splitLines(csv, ';')
  const originalLines = savedLines?.map(values => values.join(';'))
  return originalLines ? splitLines(originalLines.join('\n'), ',') : null
}

async function splitLines(csv: string, delimiter: string): Promise<string[][] | null> {
  const lines: string[][] = []
  // One file may have several of these line ends. The first comes from scripts on Windows.
  const recordDelimiter = hasLineFeeds(csv) ? ['\r\r\n', '\r\n', '\n'] : '\r'
  const parser = Readable.from(slicesOf(Buffer.from(csv))).pipe(parse({
    // `relaxQuotes` keeps quotes within an unquoted value: ="9780000000002".
    delimiter, recordDelimiter, bom: true, relaxQuotes: true, relaxColumnCount: true, skipEmptyLines: true,
  }))
  try {
    for await (const line of parser) {
      lines.push(line as string[])
      if (lines.length > maxLinesWithHeader) break
    }
  } catch {
    return null
  }
  if (lines.length > maxLinesWithHeader) throw new ApiError('too_large')
  return lines
}

/** Whether lines end with a line feed. Line feeds within quotes are part of a value. */
function hasLineFeeds(csv: string): boolean {
  for (const [quotedTextOrLineFeed] of csv.matchAll(/"[^"]*"|\n/g)) {
    if (quotedTextOrLineFeed === '\n') return true
  }
  return false
}

/** The number of bytes that are parsed between two pauses for other requests. */
const sliceSize = 1024

async function* slicesOf(bytes: Buffer) {
  for (let start = 0; start < bytes.length; start += sliceSize) {
    yield bytes.subarray(start, start + sliceSize)
    await yieldToEventLoop()
  }
}

import { Readable } from 'node:stream'
import { setImmediate as yieldToEventLoop } from 'node:timers/promises'
import { parse } from 'csv-parse'
import { ApiError } from '../http/errors'

/** More than anybody reads. A file of empty lines would hold up everybody else. */
const mostLines = 20_000

/** The lines of a CSV file, the names of its columns first; null when it is none, or was broken off. */
export async function parseCsv(csv: string): Promise<string[][] | null> {
  const lines = await linesOf(csv)
  return lines && isBrokenOff(csv, lines) ? null : lines
}

/** The last line alone lacks values, and its end. Without them a book that was read would come onto the pile. */
function isBrokenOff(csv: string, [head = [], ...lines]: string[][]): boolean {
  const last = lines.pop()
  const isWhole = (line: string[]) => line.length >= head.length
  return !/[\r\n]$/.test(csv) && last !== undefined && !isWhole(last) && lines.length > 0 && lines.every(isWhole)
}

async function linesOf(csv: string): Promise<string[][] | null> {
  // Where a comma stands in numbers, spreadsheets part values with semicolons.
  const lines = await partLines(csv, /^[^\r\n,]*;/.test(csv) ? ';' : ',')
  const unparted = lines?.filter(line => line.length === 1 && line[0]?.includes(',')) ?? []
  if (!lines || unparted.length <= lines.length / 2) return lines
  // Such a spreadsheet has opened a file with commas, and saved each line as one value.
  const saved = await partLines(csv, ';')
  return saved && partLines(saved.map(line => line.join(';')).join('\n'), ',')
}

async function partLines(csv: string, delimiter: string): Promise<string[][] | null> {
  const lines: string[][] = []
  const parser = Readable.from(inSlices(Buffer.from(csv))).pipe(parse({
    // Quotes inside a value that has none around it are part of it: ="9780000000002".
    delimiter, bom: true, relaxQuotes: true, relaxColumnCount: true, skipEmptyLines: true,
  }))
  try {
    for await (const line of parser) {
      lines.push(line as string[])
      if (lines.length > mostLines + 1) break
    }
  } catch {
    return null
  }
  if (lines.length > mostLines + 1) throw new ApiError('too_large')
  return lines
}

/** Short, since lines of two letters take as long as any: an answer to somebody else needs many turns. */
const slice = 1024

async function* inSlices(bytes: Buffer) {
  for (let at = 0; at < bytes.length; at += slice) {
    yield bytes.subarray(at, at + slice)
    await yieldToEventLoop()
  }
}

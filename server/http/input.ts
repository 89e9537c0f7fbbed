import type { z } from 'zod'
import { errorStatus, type ErrorCode } from '@contract/errors'
import { ApiError } from './errors'

/** The value in the form that the schema gives it. A check whose message is an error code fails with that code. */
export function parseInput<T>(schema: z.ZodType<T>, value: unknown): T {
  const result = schema.safeParse(value)
  if (result.success) return result.data
  const issue = result.error.issues[0]
  const code = issue && issue.message in errorStatus ? issue.message as ErrorCode : 'invalid_body'
  throw new ApiError(code, issue?.path.length ? String(issue.path[0]) : undefined)
}

export async function readJson(request: Request, limit: number): Promise<unknown> {
  try {
    const bytes = await readBodyUpTo(limit, request)
    if (!bytes) throw new ApiError('too_large')
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes))
  } catch (error) {
    // It is no JSON, or its sender has gone halfway.
    throw error instanceof ApiError ? error : new ApiError('invalid_body')
  }
}

/** The body of a request or an answer; null when it has more bytes than that, of which no more are read. */
export async function readBodyUpTo(limit: number, { headers, body }: Request | Response): Promise<Buffer | null> {
  if (Number(headers.get('content-length')) > limit) return null
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of body ?? []) {
    size += chunk.length
    if (size > limit) return null
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

const uuidPattern = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

/** A path parameter named `id` or `...Id` is the id of a record: in any other form there can be none. */
export function checkIds(params: Record<string, string>) {
  for (const [name, value] of Object.entries(params)) {
    if (/^id$|Id$/.test(name) && !uuidPattern.test(value)) throw new ApiError('not_found')
  }
}

import type { z } from 'zod'
import { errorStatus, type ErrorCode } from '@contract/errors'
import { ApiError } from './errors'

/** Parses a value with a schema. If the failed check has an error code as its message, the error has that code. */
export function parseInput<T>(schema: z.ZodType<T>, value: unknown): T {
  const result = schema.safeParse(value)
  if (result.success) return result.data
  const [issue] = result.error.issues
  const code = issue && issue.message in errorStatus ? issue.message as ErrorCode : 'invalid_body'
  const field = issue?.path.length ? String(issue.path[0]) : undefined
  throw new ApiError(code, field)
}

export async function readJson(request: Request, limit: number): Promise<unknown> {
  try {
    const bytes = await readBodyUpTo(limit, request)
    if (!bytes) throw new ApiError('too_large')
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes))
  } catch (error) {
    // The body isn't valid JSON, or the connection broke.
    throw error instanceof ApiError ? error : new ApiError('invalid_body')
  }
}

/** Reads the body of a request or response. Stops and returns null if it exceeds the limit in bytes. */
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

/** Throws `not_found` if a path parameter named `id` or `...Id` isn't a UUID, since no record can have that id. */
export function requireValidIds(params: Record<string, string>) {
  for (const [name, value] of Object.entries(params)) {
    if (/^id$|Id$/.test(name) && !uuidPattern.test(value)) throw new ApiError('not_found')
  }
}

import { errorStatus, type ErrorBody, type ErrorCode } from '@contract/errors'

/** Ends a call with a code that the client has a text for; `field` names the request field at fault. */
export class ApiError extends Error {
  constructor(readonly code: ErrorCode, readonly field?: string) {
    super(code)
  }

  get status() {
    return errorStatus[this.code]
  }

  get body(): ErrorBody {
    return this.field === undefined ? { code: this.code } : { code: this.code, field: this.field }
  }
}

/** The value, or `not_found` when there is none: a record of somebody else answers the same. */
export function requireFound<T>(value: T | null | undefined): T {
  if (value === null || value === undefined) throw new ApiError('not_found')
  return value
}

import { errorStatus, type ErrorBody, type ErrorCode } from '@contract/errors'

/** Ends a request with an error code that the client translates. `field` names the invalid field. */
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

/** Throws `not_found` if the value is missing, as for other readers' records, so that nobody learns that they exist. */
export function requireFound<T>(value: T | null | undefined): T {
  if (value === null || value === undefined) throw new ApiError('not_found')
  return value
}

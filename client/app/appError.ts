import { shallowRef } from 'vue'

export interface AppError {
  statusCode?: number
  message?: string
}

/** The error that the app shows instead of a page, if any. */
export const appError = shallowRef<AppError | null>(null)

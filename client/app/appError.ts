import { shallowRef } from 'vue'

export interface AppError {
  statusCode?: number
  message?: string
}

/** While it holds an error, the app shows nothing else. */
export const appError = shallowRef<AppError | null>(null)

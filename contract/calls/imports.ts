/*
 * Types the steps of an import: upload, look up the job, retry, commit. Retry and commit send no
 * body, just the job's `id` in the path.
 */
import type * as records from '../records'
import type * as schemas from '../requests/imports'
import type { In } from './types'

export interface ImportCalls {
  'GET /imports': { answer: records.ImportJob[] }
  'POST /imports': { body: In<typeof schemas.upload>, answer: records.ImportJob }
  'GET /imports/:id': { answer: records.ImportJob }
  'POST /imports/:id/retry': { answer: records.ImportJob }
  'POST /imports/:id/commit': { answer: { added: number, updated: number } }
}

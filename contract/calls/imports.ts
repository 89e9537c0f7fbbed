import type * as told from '../records'
import type * as input from '../requests/imports'
import type { In } from './types'

export interface ImportCalls {
  'GET /imports': { answer: told.ImportJob[] }
  'POST /imports': { body: In<typeof input.upload>, answer: told.ImportJob }
  'GET /imports/:id': { answer: told.ImportJob }
  'POST /imports/:id/retry': { answer: told.ImportJob }
  'POST /imports/:id/commit': { answer: { added: number, updated: number } }
}

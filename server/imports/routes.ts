/*
 * Maps the reader's HTTP requests about book imports to the functions that list, start, load,
 * retry and commit them. Handlers take the reader from the call, not from the parameters or the
 * body.
 */
import * as input from '@contract/requests/imports'
import { megabyte, Routes } from '../http/routes'
import { commitImport } from './commit'
import { loadImportJob, loadImportJobs, startImport } from './importJobs'
import { retryNow } from './matchInBackground'

export const imports = new Routes()

imports.reader('GET /imports', {}, ({ db, reader }) => loadImportJobs(db, reader.id))

imports.reader('POST /imports', { body: input.upload, bodyLimit: 8 * megabyte }, call =>
  startImport(call, call.reader.id, call.body.source, call.body.csv))

imports.reader('GET /imports/:id', {}, ({ db, reader, params }) => loadImportJob(db, reader.id, params.id))

imports.reader('POST /imports/:id/retry', {}, async call => {
  // Throws if the import isn't the reader's own.
  await loadImportJob(call.db, call.reader.id, call.params.id)
  await retryNow(call, call.params.id)
  // Loads the import again, since the result of the first load predates the retry.
  return loadImportJob(call.db, call.reader.id, call.params.id)
})

imports.reader('POST /imports/:id/commit', {}, ({ db, reader, params }) => commitImport(db, reader, params.id))

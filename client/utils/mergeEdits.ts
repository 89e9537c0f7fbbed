/** Updates a form with its reloaded record, but keeps the fields that the reader has changed since `previous`. */
export function mergeEdits<Form extends object>(form: Form, previous: Form, reloaded: Form): Form {
  const isEdited = (key: keyof Form) => JSON.stringify(form[key]) !== JSON.stringify(previous[key])
  const editedFields = (Object.keys(reloaded) as (keyof Form)[]).filter(isEdited).map(key => [key, form[key]])
  return { ...reloaded, ...Object.fromEntries(editedFields) }
}

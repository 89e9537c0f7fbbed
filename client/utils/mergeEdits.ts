/** Updates a form with its reloaded record, but keeps the fields that the reader has changed since `before`. */
export function mergeEdits<Form extends object>(form: Form, before: Form, told: Form): Form {
  const isChanged = (key: keyof Form) => JSON.stringify(form[key]) !== JSON.stringify(before[key])
  const changed = (Object.keys(told) as (keyof Form)[]).filter(isChanged).map(key => [key, form[key]])
  return { ...told, ...Object.fromEntries(changed) }
}

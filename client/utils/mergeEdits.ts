/** A form after its record was told anew: what has been changed in it since `before` stays as the reader has it. */
export function mergeEdits<Form extends object>(form: Form, before: Form, told: Form): Form {
  const isChanged = (key: keyof Form) => JSON.stringify(form[key]) !== JSON.stringify(before[key])
  const changed = (Object.keys(told) as (keyof Form)[]).filter(isChanged).map(key => [key, form[key]])
  return { ...told, ...Object.fromEntries(changed) }
}

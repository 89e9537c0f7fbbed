import { nextTick, ref, useTemplateRef, watch } from 'vue'
import type PageCountForm from './PageCountForm.vue'

/** Opens the form (`ref="form"`) for another number of pages than the reader's copy is known to have. */
export function usePageCountQuestion(pageCount: () => number | null) {
  const form = useTemplateRef<InstanceType<typeof PageCountForm>>('form')
  const isAsked = ref(false)
  watch(pageCount, () => { isAsked.value = false })

  async function ask() {
    isAsked.value = !isAsked.value
    await nextTick()
    form.value?.focus()
  }

  return { form, isAsked, ask }
}

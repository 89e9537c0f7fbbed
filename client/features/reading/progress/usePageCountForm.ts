import { nextTick, ref, useTemplateRef, watch } from 'vue'
import type PageCountForm from './PageCountForm.vue'

/** Opens the form (`ref="form"`) for another number of pages than the reader's copy is known to have. */
export function usePageCountForm(pageCount: () => number | null) {
  const form = useTemplateRef<InstanceType<typeof PageCountForm>>('form')
  const isFormOpen = ref(false)
  watch(pageCount, () => { isFormOpen.value = false })

  async function toggleForm() {
    isFormOpen.value = !isFormOpen.value
    await nextTick()
    form.value?.focus()
  }

  return { form, isFormOpen, toggleForm }
}

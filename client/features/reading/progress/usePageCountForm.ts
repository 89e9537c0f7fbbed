import { nextTick, ref, useTemplateRef, watch } from 'vue'
import type PageCountForm from './PageCountForm.vue'

/** Opens and closes the form (`ref="form"`) in which the reader corrects the page count of their copy. */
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

import { useDocumentVisibility } from '@vueuse/core'
import { watch } from 'vue'
import { ignoreRefusal } from '@/core/faults'
import { useAuthStore } from '@/stores/auth'
import { booksChanged, changedElsewhere } from '@/stores/channel'
import { useUiStore } from '@/stores/ui'

/** While nobody looked, or nothing got through, books and settings may have changed elsewhere, or the session ended. */
export function returningReader() {
  const auth = useAuthStore()
  const ui = useUiStore()
  const visibility = useDocumentVisibility()

  watch(() => ui.online && visibility.value === 'visible', isBack => {
    if (isBack && auth.signedIn) void changedElsewhere.trigger()
  })

  changedElsewhere.on(() => {
    void booksChanged.trigger()
    auth.load(true).catch(ignoreRefusal)
  })
}

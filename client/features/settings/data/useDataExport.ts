import { ref } from 'vue'
import type { ExportSet } from '@contract/keys'
import { saveImageFile } from '@/components/share/engine/files'
import { apiBlob } from '@/core/api'
import { ignoreApiError } from '@/core/logErrors'
import { useUiStore } from '@/stores/ui'

export type ExportFile = 'json' | ExportSet

/** Downloads files with the reader's data, one at a time. */
export function useDataExport() {
  const ui = useUiStore()
  const current = ref<ExportFile | null>(null)

  async function download(what: ExportFile) {
    if (current.value) return
    current.value = what
    try {
      const [path, name] = what === 'json'
        ? ['/me/export', 'ruvo-export.json']
        : [`/me/export?format=csv&set=${what}`, `ruvo-${what}.csv`]
      await saveImageFile(await apiBlob(path), name)
    } catch (error) {
      ignoreApiError(error)
      ui.toast('export.failed')
    } finally {
      current.value = null
    }
  }

  return { current, download }
}

/*
 * Fetches an export of the reader's data as a blob and hands it to the file saver under a matching
 * name. The shared ref `currentFile` is both the lock against a second download and the sign of
 * which file is in progress.
 */
import { ref } from 'vue'
import type { ExportSet } from '@contract/keys'
import { saveImageFile as saveFile } from '@/components/share/engine/files'
import { apiBlob } from '@/core/api'
import { ignoreApiError } from '@/core/logErrors'
import { useUiStore } from '@/stores/ui'

export type ExportFile = 'json' | ExportSet

/** Downloads files with the reader's data, one at a time. */
export function useDataExport() {
  const ui = useUiStore()
  const currentFile = ref<ExportFile | null>(null)

  async function download(file: ExportFile) {
    if (currentFile.value) return
    currentFile.value = file
    const isJson = file === 'json'
    // Any value but `json` names a CSV set, which goes into both the query and the filename.
    const path = isJson ? '/me/export' : `/me/export?format=csv&set=${file}`
    const filename = isJson ? 'ruvo-export.json' : `ruvo-${file}.csv`
    try {
      await saveFile(await apiBlob(path), filename)
    } catch (error) {
      ignoreApiError(error)
      ui.toast('export.failed')
    } finally {
      // Also runs after a failure; otherwise the check at the top would block further downloads.
      currentFile.value = null
    }
  }

  return { currentFile, download }
}

/*
 * Turns chosen image files into encoded pictures, one after another, and keeps their number within
 * a limit. Finished and pending pictures both take up room.
 */
import { computed, ref } from 'vue'
import { logUnexpectedError } from '@/core/logErrors'
import { useUiStore } from '@/stores/ui'
import { encodePhotoJpeg, NotAPictureError } from '@/utils/browser/encodeImage'

const maxShots = 3

/** Pictures for a report, as base64 JPEGs. */
export function useScreenshots() {
  const ui = useUiStore()
  const shots = ref<string[]>([])
  /** Number of pictures that are still being resized. They count towards the limit. */
  const pendingCount = ref(0)
  const remainingCount = computed(() => maxShots - shots.value.length - pendingCount.value)

  async function add(files: File[]) {
    // With one picture present and four files chosen, two are accepted and the rest dropped. A
    // negative end would make `slice` count from the back, hence the lower bound of 0.
    const acceptedFiles = files.slice(0, Math.max(0, remainingCount.value))
    // Reserved before the first await, so that a second call meanwhile sees less room.
    pendingCount.value += acceptedFiles.length
    for (const file of acceptedFiles) {
      // Caught per file, so one bad file doesn't stop the others.
      try {
        shots.value.push(await encodePhotoJpeg(file))
      } catch (error) {
        if (!(error instanceof NotAPictureError)) logUnexpectedError(error)
        ui.toast('feedback.imageError')
      } finally {
        pendingCount.value--
      }
    }
  }
  const remove = (index: number) => { shots.value.splice(index, 1) }

  return { shots, pendingCount, remainingCount, add, remove }
}

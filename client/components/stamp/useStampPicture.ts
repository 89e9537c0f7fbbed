import { nextTick, onMounted, ref, watch, type Ref } from 'vue'
import { rasterizeStamp, stampRasterCache } from './stampRaster'

/** Returns the picture that replaces a drawn stamp, once it exists. Without a key, the stamp stays as it is. */
export function useStampPicture(
  key: Ref<string | null>, stamp: Readonly<Ref<SVGSVGElement | null>>, size: () => number,
) {
  const cachedPicture = () => key.value === null ? undefined : stampRasterCache.get(key.value)
  const picture = ref(cachedPicture())

  async function updatePicture() {
    const requestedKey = key.value
    picture.value = cachedPicture()
    if (requestedKey === null || picture.value) return
    await nextTick() // Wait until the drawing is on the page again.
    if (!stamp.value) return
    const newPicture = await rasterizeStamp(requestedKey, stamp.value, size()).catch(() => undefined)
    const isStillRequested = key.value === requestedKey
    if (newPicture && isStillRequested) picture.value = newPicture
  }
  onMounted(updatePicture)
  watch(key, updatePicture)

  return picture
}

/*
 * Sorts window widths into three size classes and shares the current one as a read-only ref, which
 * stays at `phone` where there is no window.
 */
import { readonly, ref } from 'vue'

export type ScreenClass = 'phone' | 'tablet' | 'wide'

const tabletFrom = 700
const wideFrom = 1100

export function screenClassOf(width: number): ScreenClass {
  if (width >= wideFrom) return 'wide'
  return width >= tabletFrom ? 'tablet' : 'phone'
}

const screenClass = ref<ScreenClass>('phone')
let isFollowing = false

/** Returns the size class of the window. All callers share one value. */
export function useScreenClass() {
  if (!isFollowing && typeof window !== 'undefined') followWindowWidth()
  return readonly(screenClass)
}

function followWindowWidth() {
  // Set before anything else, so that later callers don't add the listeners again.
  isFollowing = true
  const update = () => { screenClass.value = screenClassOf(window.innerWidth) }
  for (const width of [tabletFrom, wideFrom]) {
    window.matchMedia(`(min-width: ${width}px)`).addEventListener('change', update)
  }
  // The listeners only report later crossings of a threshold, so the first value is set here.
  update()
}

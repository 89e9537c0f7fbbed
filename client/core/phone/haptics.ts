import { isNative } from '@/core/platform'

/** Gives light haptic feedback. */
export async function hapticTap() {
  try {
    if (!isNative()) return vibrate()
    const { Haptics, ImpactStyle } = await import('@capacitor/haptics')
    await Haptics.impact({ style: ImpactStyle.Light })
  } catch {
    vibrate()
  }
}

/** Browsers block vibration, with a warning in the console, until the reader has touched the page. */
function vibrate() {
  if (navigator.userActivation?.hasBeenActive !== false) navigator.vibrate?.(40)
}

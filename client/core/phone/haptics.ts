import { isNative } from '@/core/platform'

/** A light tap that the hand feels. */
export async function hapticTap() {
  try {
    if (!isNative()) return vibrate()
    const { Haptics, ImpactStyle } = await import('@capacitor/haptics')
    await Haptics.impact({ style: ImpactStyle.Light })
  } catch {
    vibrate()
  }
}

/** Browsers refuse it, and complain, as long as the reader hasn't touched the page. */
function vibrate() {
  if (navigator.userActivation?.hasBeenActive !== false) navigator.vibrate?.(40)
}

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

function vibrate() {
  navigator.vibrate?.(40)
}

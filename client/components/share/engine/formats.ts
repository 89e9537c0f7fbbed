/** The pictures that can be shared, in pixels. */
export const shareFormats = {
  story: { width: 1080, height: 1920 },
  post: { width: 1080, height: 1350 },
  square: { width: 1080, height: 1080 },
} as const

export type ShareFormat = keyof typeof shareFormats

/** Every picture is this many design units wide, at whatever size it is drawn. */
export const designWidth = 360

/** A layout has three shapes, by its height in design units. */
export function cardShape(height: number): 'tall' | 'middle' | 'short' {
  if (height >= 600) return 'tall'
  return height <= 380 ? 'short' : 'middle'
}

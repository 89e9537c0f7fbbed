/** Sizes of share images in pixels. */
export const shareFormats = {
  story: { width: 1080, height: 1920 },
  post: { width: 1080, height: 1350 },
  square: { width: 1080, height: 1080 },
} as const

export type ShareFormat = keyof typeof shareFormats

/** Width of all share images in design units. */
export const designWidth = 360

/** Chooses one of three layouts by height in design units. */
export function cardShape(height: number): 'tall' | 'middle' | 'short' {
  if (height >= 600) return 'tall'
  return height <= 380 ? 'short' : 'middle'
}

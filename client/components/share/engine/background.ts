import type { Colour } from '@contract/records'
import { fillDisc, hexToRgba, roundedRectPath, type Context } from './canvas'
import { designWidth } from './formats'
import { creamText, defaultSharePalette, type SharePalette, type ShareThemeColors } from './themes'

/** Area without decoration, in pixels. */
export type ExclusionBox = Record<'x' | 'y' | 'w' | 'h', number>

/** Positions are in percent of the width and height, sizes in design units. */
const ornaments = (rows: readonly (readonly [x: number, y: number, size: number, alpha: number])[]) =>
  rows.map(([x, y, size, alpha]) => ({ x, y, size, alpha }))

export const shareSparkles = ornaments([
  [89, 14, 13, 0.95], [12, 27, 8, 0.7], [91, 44, 7, 0.6], [66, 19, 5, 0.55],
  [6, 62, 9, 0.65], [92, 74, 11, 0.8], [40, 9, 5, 0.5], [55, 58, 6, 0.45],
])

export const shareDots = ornaments([
  [22, 12, 3, 0.35], [76, 31, 2, 0.41], [33, 40, 2, 0.47], [96, 22, 3, 0.53], [4, 48, 2, 0.59],
  [62, 86, 2, 0.35], [18, 82, 3, 0.41], [88, 60, 2, 0.47], [48, 30, 2, 0.53], [28, 95, 3, 0.59],
])

const ornamentScale = 1.25

/** Paints a night sky in the colours of a theme. Its stars and dots avoid the boxes, which contain texts. */
export function paintThemeBackground(
  ctx: Context, width: number, height: number, colours: ShareThemeColors, boxes: readonly ExclusionBox[] = [],
) {
  const pixelsPerUnit = width / designWidth
  ctx.save()
  paintEveningSky(ctx, width, height, colours)
  paintSparkles(ctx, width, height, colours.accent, boxes, { scale: ornamentScale * pixelsPerUnit })
  paintDots(ctx, width, height, colours.accent, boxes)

  const [frameWidth, frameHeight] = [width - pixelsPerUnit, height - pixelsPerUnit]
  roundedRectPath(ctx, pixelsPerUnit / 2, pixelsPerUnit / 2, frameWidth, frameHeight, 12 * pixelsPerUnit)
  ctx.strokeStyle = hexToRgba(colours.accent, 0.3)
  ctx.lineWidth = Math.max(1, pixelsPerUnit)
  ctx.stroke()
  ctx.restore()
}

function paintDots(ctx: Context, width: number, height: number, colour: Colour, boxes: readonly ExclusionBox[]) {
  const pixelsPerUnit = width / designWidth
  for (const dot of shareDots) {
    const [x, y] = [dot.x / 100 * width, dot.y / 100 * height]
    // Close to a word, the dot would look like a full stop.
    if (!isClearOfBoxes(boxes, x, y, 12 * pixelsPerUnit, 3 * pixelsPerUnit)) continue
    fillDisc(ctx, x, y, ornamentScale * dot.size * pixelsPerUnit / 2, hexToRgba(colour, dot.alpha))
  }
}

/** Paints the sparkles that don't touch a box. `anchor` says which point of a sparkle is at its coordinates. */
export function paintSparkles(
  ctx: Context, width: number, height: number, colour: Colour, boxes: readonly ExclusionBox[],
  { scale, anchor = 'centre' }: { scale: number, anchor?: 'centre' | 'topLeft' },
) {
  const pixelsPerUnit = width / designWidth
  for (const sparkle of shareSparkles) {
    const size = scale * sparkle.size
    const distanceToCentre = anchor === 'centre' ? 0 : size / 2
    const x = sparkle.x / 100 * width + distanceToCentre
    const y = sparkle.y / 100 * height + distanceToCentre
    const minDistance = size / 2 + 4 * pixelsPerUnit
    if (isClearOfBoxes(boxes, x, y, minDistance)) drawSparkle(ctx, x, y, size, hexToRgba(colour, sparkle.alpha))
  }
}

/** Whether a point has a minimum distance from all boxes: `dx` horizontally and `dy` vertically. */
export function isClearOfBoxes(boxes: readonly ExclusionBox[], x: number, y: number, dx: number, dy = dx): boolean {
  return !boxes.some(box => {
    const isNearX = x + dx > box.x && x - dx < box.x + box.w
    const isNearY = y + dy > box.y && y - dy < box.y + box.h
    return isNearX && isNearY
  })
}

/** Paints the background without stars and frame. */
export function paintEveningSky(ctx: Context, width: number, height: number, colours: ShareThemeColors) {
  paintSky(ctx, width, height, colours)
  paintGlow(ctx, width, height, colours.accent, { x: 0.85, y: 0.08, reach: 0.42, alpha: 0.28 })
  paintGlow(ctx, width, height, colours.accent, { x: 0.1, y: 0.92, reach: 0.38, alpha: 0.16 })
}

export function paintShareBackground(
  ctx: Context, width: number, height: number,
  { top, middle, bottom, accent }: SharePalette = defaultSharePalette, boxes: readonly ExclusionBox[] = [],
) {
  paintThemeBackground(ctx, width, height, { from: top, mid: middle, to: bottom, accent, light: creamText }, boxes)
}

function paintSky(ctx: Context, width: number, height: number, { from, mid, to }: ShareThemeColors) {
  const sky = createAngledGradient(ctx, width, height, 165)
  sky.addColorStop(0, from)
  sky.addColorStop(0.52, mid)
  sky.addColorStop(1, to)
  ctx.fillStyle = sky
  ctx.fillRect(0, 0, width, height)
}

/** Creates a gradient with the same angle and length as `linear-gradient(165deg, …)` in CSS. */
function createAngledGradient(ctx: Context, width: number, height: number, degrees: number): CanvasGradient {
  const angle = degrees * Math.PI / 180
  const length = Math.abs(width * Math.sin(angle)) + Math.abs(height * Math.cos(angle))
  const dx = Math.sin(angle) * length / 2
  const dy = -Math.cos(angle) * length / 2
  return ctx.createLinearGradient(width / 2 - dx, height / 2 - dy, width / 2 + dx, height / 2 + dy)
}

/** Paints a glow. Its position is relative to width and height, and its reach to the diagonal. */
function paintGlow(
  ctx: Context, width: number, height: number, colour: Colour,
  { x, y, reach, alpha }: { x: number, y: number, reach: number, alpha: number },
) {
  const radius = reach * 0.7 * Math.hypot(width, height)
  const glow = ctx.createRadialGradient(x * width, y * height, 0, x * width, y * height, radius)
  glow.addColorStop(0, hexToRgba(colour, alpha))
  glow.addColorStop(1, hexToRgba(colour, 0))
  ctx.fillStyle = glow
  ctx.fillRect(0, 0, width, height)
}

/** Draws a star with four points around a centre. */
export function drawSparkle(ctx: Context, x: number, y: number, size: number, colour: string) {
  const radius = size / 2
  const bend = radius / 4
  const [left, right, top, bottom] = [x - radius, x + radius, y - radius, y + radius]
  ctx.beginPath()
  ctx.moveTo(x, top)
  ctx.bezierCurveTo(x, y - bend, x + bend, y, right, y)
  ctx.bezierCurveTo(x + bend, y, x, y + bend, x, bottom)
  ctx.bezierCurveTo(x, y + bend, x - bend, y, left, y)
  ctx.bezierCurveTo(x - bend, y, x, y - bend, x, top)
  ctx.fillStyle = colour
  ctx.fill()
}

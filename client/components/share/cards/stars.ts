/*
 * Draws a rating as a row of stars that can be partly filled. Each star is first painted in the
 * empty colour, then covered from the left by a rectangle clipped to its outline.
 */
import type { Context } from '../engine/canvas'

const emptyColour = 'rgba(247,230,200,0.25)'

const starCount = 5
const starDistance = (size: number) => 1.25 * size
export const starRowWidth = (size: number) => (starCount - 1) * starDistance(size) + size

/** Draws a rating as five stars, and returns their width. */
export function drawStarRow(ctx: Context, rating: number, x: number, y: number, size: number, colour: string): number {
  for (let star = 0; star < starCount; star++) {
    const left = x + star * starDistance(size)
    starPath(ctx, left + size / 2, y + size / 2, size / 2)
    ctx.fillStyle = emptyColour
    ctx.fill()

    // A rating of 3.5 gives 1 for the first three stars, 0.5 for the fourth and 0 for the last.
    const filledShare = Math.min(1, Math.max(0, rating - star))
    if (filledShare === 0) continue
    // A clip can only get smaller, so it must be undone before the next star.
    ctx.save()
    ctx.clip()
    ctx.fillStyle = colour
    ctx.fillRect(left, y, filledShare * size, size)
    ctx.restore()
  }
  return starRowWidth(size)
}

function starPath(ctx: Context, x: number, y: number, radius: number) {
  ctx.beginPath()
  for (let corner = 0; corner < 10; corner++) {
    const isTip = corner % 2 === 0
    const distance = isTip ? radius : 0.45 * radius
    const angle = corner * Math.PI / 5
    ctx.lineTo(x + distance * Math.sin(angle), y - distance * Math.cos(angle))
  }
  ctx.closePath()
}

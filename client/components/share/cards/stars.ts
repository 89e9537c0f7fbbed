import type { Context } from '../engine/canvas'

const emptyStar = 'rgba(247,230,200,0.25)'

/** Draws a rating as five stars, and returns their width. */
export function drawStarRow(ctx: Context, rating: number, x: number, y: number, size: number, colour: string): number {
  for (let star = 0; star < 5; star++) {
    const left = x + star * 1.25 * size
    starPath(ctx, left + size / 2, y + size / 2, size / 2)
    ctx.fillStyle = emptyStar
    ctx.fill()

    const filled = Math.min(1, Math.max(0, rating - star))
    if (!filled) continue
    ctx.save()
    ctx.clip()
    ctx.fillStyle = colour
    ctx.fillRect(left, y, filled * size, size)
    ctx.restore()
  }
  return 6 * size
}

function starPath(ctx: Context, x: number, y: number, radius: number) {
  ctx.beginPath()
  for (let corner = 0; corner < 10; corner++) {
    const reach = corner % 2 ? 0.45 * radius : radius
    const angle = corner * Math.PI / 5
    ctx.lineTo(x + reach * Math.sin(angle), y - reach * Math.cos(angle))
  }
  ctx.closePath()
}

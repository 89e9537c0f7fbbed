import { initialOf } from '@contract/characters'
import { avatarColors } from '@/utils/social/avatarColors'
import { fillDisc, type Context } from '../engine/canvas'
import { textFont } from '../engine/fonts'
import { drawStyledText } from '../engine/text'

export interface CardPerson {
  name: string
  username: string
}

/** Draws up to four overlapping avatars, right-aligned. Returns the left edge. */
export function drawAvatarRow(
  ctx: Context, people: readonly CardPerson[], right: number, middle: number, size: number, ring: string,
): number {
  const shown = people.slice(0, 4)
  const centreOf = (i: number) => right - size / 2 - (shown.length - 1 - i) * 0.73 * size
  shown.forEach((person, i) => drawInitialAvatar(ctx, person, centreOf(i), middle, size, i ? ring : undefined))
  return shown.length ? centreOf(0) - size / 2 : right
}

export function drawInitialAvatar(
  ctx: Context, { name, username }: CardPerson, x: number, y: number, size: number, ring?: string,
) {
  const { bg, ink } = avatarColors(username, true)
  if (ring) fillDisc(ctx, x, y, 0.59 * size, ring)
  fillDisc(ctx, x, y, size / 2, bg)
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  drawStyledText(ctx, initialOf(name), x, y + 0.03 * size, { font: textFont(0.42 * size, 600), colour: ink })
}

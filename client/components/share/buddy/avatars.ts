/*
 * Draws people as coloured discs with an initial, alone or in a row. The row is laid out from its
 * right edge, and its left edge is returned so that the caller knows how much space remains beside
 * it. The colour depends on the username and the letter on the name.
 */
import { initialOf } from '@contract/characters'
import { avatarColors } from '@/utils/social/avatarColors'
import { fillDisc, type Context } from '../engine/canvas'
import { textFont } from '../engine/fonts'
import { drawStyledText } from '../engine/text'

export interface CardPerson {
  name: string
  username: string
}

const maxAvatars = 4
/**
 * Distance between two centres as a share of the size, so neighbours overlap by 0.27 of it.
 */
const avatarDistance = 0.73

/** Draws up to four overlapping avatars, right-aligned. Returns the left edge. */
export function drawAvatarRow(
  ctx: Context, people: readonly CardPerson[], right: number, middle: number, size: number, ringColour: string,
): number {
  // Further people are left out without any sign of it.
  const shownPeople = people.slice(0, maxAvatars)
  const lastIndex = shownPeople.length - 1
  // With three people, a right edge of 200 and a size of 20, the centres are 160.8, 175.4 and 190,
  // and the returned left edge is 150.8.
  const centreOf = (index: number) => right - size / 2 - (lastIndex - index) * avatarDistance * size
  shownPeople.forEach((person, index) => {
    // Each avatar covers part of the one before it, and the ring separates the two. The first
    // covers none and needs no ring.
    drawInitialAvatar(ctx, person, centreOf(index), middle, size, index === 0 ? undefined : ringColour)
  })
  // Without people the row takes no space.
  return shownPeople.length ? centreOf(0) - size / 2 : right
}

export function drawInitialAvatar(
  ctx: Context, { name, username }: CardPerson, x: number, y: number, size: number, ringColour?: string,
) {
  const { bg: background, ink } = avatarColors(username, true)
  // The ring is a larger disc below the avatar, of which 0.09 of the size stays visible all
  // around.
  if (ringColour) fillDisc(ctx, x, y, 0.59 * size, ringColour)
  fillDisc(ctx, x, y, size / 2, background)

  // These settings remain on the context, so callers must set their own alignment before drawing
  // more text.
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  drawStyledText(ctx, initialOf(name), x, y + 0.03 * size, { font: textFont(0.42 * size, 600), colour: ink })
}

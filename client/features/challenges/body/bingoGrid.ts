import { charactersOf } from '@contract/characters'
import { badgeDiscColor } from '@/components/share/cards/badgeSvg'
import { roundedRectPath, rotateAbout, svgToImage, type Context } from '@/components/share/engine/canvas'
import { textFont } from '@/components/share/engine/fonts'
import { fittingSize, wrapTextLines } from '@/components/share/engine/text'
import { stampSvg } from '@/utils/stamps/stampSvg'
import { left, width, wordsOf, drawText, type BlockContext, type CardBlock } from './blockContext'
import type { BingoBody } from './cardBody'

const gap = 6
const w = (width - 4 * gap) / 5
const promptInk = '#1A0F17'
const prints = [0, 1, 2, 3]

/** Rotation of a stamp in degrees, different for neighbouring squares. */
export const stampTurn = (cell: number) => 37 * cell % 30 - 18

/** Draws a bingo card, with stamps on finished squares. */
export function bingoGrid({ cells, stamp }: BingoBody, { ctx, factor, keepFree }: BlockContext): CardBlock {
  const h = 60 * factor
  const height = 5 * h + 4 * gap
  return {
    height,
    async paint(top) {
      keepFree(left, top, width, height)
      const stamps = await Promise.all(prints.map(seed => svgToImage(stampSvg(stamp, { size: 200, seed }))))
      cells.forEach(({ text, done }, i) => {
        const x = left + i % 5 * (w + gap)
        const y = top + Math.floor(i / 5) * (h + gap)
        ctx.save()
        roundedRectPath(ctx, x, y, w, h, 9)
        ctx.fillStyle = badgeDiscColor
        ctx.fill()
        ctx.clip()
        writePrompt(ctx, text, x + w / 2, y + h / 2, factor)
        const picture = stamps[i % stamps.length]
        if (done && picture) {
          const side = 63 * factor
          const [stampX, stampY] = [x + 1.5 + side / 2, y + 24 * factor]
          rotateAbout(ctx, stampX, stampY, stampTurn(i))
          ctx.globalAlpha = 0.55
          ctx.globalCompositeOperation = 'multiply'
          ctx.drawImage(picture, stampX - side / 2, stampY - side / 2, side, side)
        }
        ctx.restore()
      })
    },
  }
}

/** Minimum scale of the texts. */
const smallestFactor = 0.66

/** Writes the text of a square. Long words are reduced in size, or broken if they would become too small. */
function writePrompt(ctx: Context, text: string, x: number, middle: number, factor: number) {
  const room = w - 6
  const shown = Math.max(smallestFactor, factor)
  const size = 11.25 * shown
  const fontOf = (size: number) => textFont(size, 600)
  const font = fontOf(Math.max(0.75 * size, fittingSize(ctx, wordsOf(text), room, size, fontOf)))
  ctx.font = font
  const linesOf = (words: string[]) => wrapTextLines(ctx, words.map(word => brokenWord(ctx, word, room)).join(' '), room)
  const lineHeight = 13 * shown
  const most = Math.min(3, Math.floor(60 * factor / lineHeight))
  // Keep non-breaking spaces, as in the Polish "w tytule", if the text still fits.
  const together = linesOf(text.split(' ').flatMap(word => ctx.measureText(word).width <= room ? word : wordsOf(word)))
  const lines = together.length <= most ? together : linesOf(wordsOf(text)).slice(0, most)
  lines.forEach((line, i) => {
    drawText(ctx, line, x, middle + (i - (lines.length - 1) / 2) * lineHeight, {
      font, colour: promptInk, align: 'center', middle: true,
    })
  })
}

function brokenWord(ctx: Context, word: string, room: number): string {
  const parts = ['']
  for (const character of charactersOf(word)) {
    const longer = parts.at(-1) + character
    if (ctx.measureText(longer).width > room) parts.push(character)
    else parts.splice(-1, 1, longer)
  }
  return parts.join(' ')
}

import { charactersOf } from '@contract/characters'
import { badgeDiscColor } from '@/components/share/cards/badgeSvg'
import { roundedRectPath, rotateAbout, svgToImage, type Context } from '@/components/share/engine/canvas'
import { textFont } from '@/components/share/engine/fonts'
import { fittingSize, wrapTextLines } from '@/components/share/engine/text'
import { stampSvg } from '@/utils/stamps/stampSvg'
import { contentLeft, contentWidth, wordsOf, drawText, type BlockContext, type CardBlock } from './blockContext'
import type { BingoBody } from './cardBody'

const columns = 5
const gap = 6
const squareWidth = (contentWidth - (columns - 1) * gap) / columns
const squareHeightAt = (scale: number) => 60 * scale
const textColour = '#1A0F17'
const stampSeeds = [0, 1, 2, 3]

/** Rotation of a stamp in degrees, different for neighbouring squares. */
const stampRotation = (square: number) => 37 * square % 30 - 18

/** Draws a bingo card, with stamps on finished squares. */
export function bingoGrid({ cells, stamp }: BingoBody, { ctx, scale, keepFree }: BlockContext): CardBlock {
  const squareHeight = squareHeightAt(scale)
  const height = columns * squareHeight + (columns - 1) * gap

  function drawSquareText(text: string, x: number, y: number) {
    roundedRectPath(ctx, x, y, squareWidth, squareHeight, 9)
    ctx.fillStyle = badgeDiscColor
    ctx.fill()
    ctx.clip()
    drawPrompt(ctx, text, x + squareWidth / 2, y + squareHeight / 2, scale)
  }

  function drawStamp(image: HTMLImageElement, x: number, y: number, degrees: number) {
    const size = 63 * scale
    const [stampX, stampY] = [x + 1.5 + size / 2, y + 24 * scale]
    rotateAbout(ctx, stampX, stampY, degrees)
    ctx.globalAlpha = 0.55
    ctx.globalCompositeOperation = 'multiply'
    ctx.drawImage(image, stampX - size / 2, stampY - size / 2, size, size)
  }

  return {
    height,
    async paint(top) {
      keepFree(contentLeft, top, contentWidth, height)
      const stampImages = await Promise.all(stampSeeds.map(seed => svgToImage(stampSvg(stamp, { size: 200, seed }))))
      cells.forEach(({ text, done }, square) => {
        const x = contentLeft + square % columns * (squareWidth + gap)
        const y = top + Math.floor(square / columns) * (squareHeight + gap)
        const stampImage = stampImages[square % stampImages.length]
        ctx.save()
        drawSquareText(text, x, y)
        if (done && stampImage) drawStamp(stampImage, x, y, stampRotation(square))
        ctx.restore()
      })
    },
  }
}

const minTextScale = 0.66

/** Draws the text of a square. Long words are reduced in size, or broken if they would become too small. */
function drawPrompt(ctx: Context, text: string, x: number, middle: number, scale: number) {
  const textScale = Math.max(minTextScale, scale)
  const maxWidth = squareWidth - 6
  const largestSize = 11.25 * textScale
  const smallestSize = 0.75 * largestSize
  const fontOf = (size: number) => textFont(size, 600)
  const font = fontOf(Math.max(smallestSize, fittingSize(ctx, wordsOf(text), maxWidth, largestSize, fontOf)))
  ctx.font = font

  const lineHeight = 13 * textScale
  const maxLines = Math.min(3, Math.floor(squareHeightAt(scale) / lineHeight))
  const lines = wrapPrompt(ctx, text, maxWidth, maxLines)
  const firstLine = middle - (lines.length - 1) / 2 * lineHeight
  lines.forEach((line, i) => {
    drawText(ctx, line, x, firstLine + i * lineHeight, { font, colour: textColour, align: 'center', middle: true })
  })
}

/** Wraps a text. Non-breaking spaces, as in the Polish "w tytule", are kept if the text still fits. */
function wrapPrompt(ctx: Context, text: string, maxWidth: number, maxLines: number): string[] {
  const wrapWords = (words: string[]) =>
    wrapTextLines(ctx, words.map(word => breakWord(ctx, word, maxWidth)).join(' '), maxWidth)
  const fits = (words: string) => ctx.measureText(words).width <= maxWidth

  const unbrokenWords = text.split(' ').flatMap(words => fits(words) ? words : wordsOf(words))
  const lines = wrapWords(unbrokenWords)
  return lines.length <= maxLines ? lines : wrapWords(wordsOf(text)).slice(0, maxLines)
}

/** Puts spaces into a word, so that each part fits a width. */
function breakWord(ctx: Context, word: string, maxWidth: number): string {
  const parts = ['']
  for (const character of charactersOf(word)) {
    const longerPart = parts.at(-1) + character
    if (ctx.measureText(longerPart).width > maxWidth) parts.push(character)
    else parts.splice(-1, 1, longerPart)
  }
  return parts.join(' ')
}

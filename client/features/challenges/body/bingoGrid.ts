/*
 * Paints the 25 squares of a bingo card onto a share image. The block's height is fixed when it is
 * created, and painting first loads the stamp images and then draws all squares in one go. Each
 * square is drawn between `save` and `restore`, since its clip, rotation and blending must not
 * reach the next one. Prompts are fitted in two steps: first the font shrinks to a limit, then the
 * text is wrapped and, if need be, cut.
 */
import { charactersOf } from '@contract/characters'
import { badgeDiscColor } from '@/components/share/cards/badgeSvg'
import { roundedRectPath, rotateAbout, svgToImage, type Context } from '@/components/share/engine/canvas'
import { textFont } from '@/components/share/engine/fonts'
import { fittingFontSize, wrapTextLines } from '@/components/share/engine/text'
import { stampSvg } from '@/utils/stamps/stampSvg'
import { contentLeft, contentWidth, wordsOf, drawText, type BlockContext, type CardBlock } from './blockContext'
import type { BingoBody } from './cardBody'

const squaresPerSide = 5
const gap = 6
/**
 * With a content width of 312, this gives (312 - 4 * 6) / 5 = 57.6. Only the height depends on the
 * scale.
 */
const squareWidth = (contentWidth - (squaresPerSide - 1) * gap) / squaresPerSide
const squareHeightAt = (scale: number) => 60 * scale
const textColour = '#1A0F17'
/**
 * The seeds repeat after four squares but a row has five, so squares beside or below each other
 * get different stamps.
 */
const stampSeeds = [0, 1, 2, 3]

/** Rotation of a stamp in degrees, different for neighbouring squares. */
const stampRotation = (index: number) => 37 * index % 30 - 18

/** Draws a bingo card, with stamps on finished squares. */
export function bingoGrid({ cells, stamp }: BingoBody, { ctx, scale, keepFreeOfStars }: BlockContext): CardBlock {
  const squareHeight = squareHeightAt(scale)
  const height = squaresPerSide * squareHeight + (squaresPerSide - 1) * gap

  // The clip stays active after the return, so that the stamp is cut at the square's edge. The
  // caller must save the context before and restore it after.
  function drawSquareAndClipToIt(text: string, left: number, top: number) {
    roundedRectPath(ctx, left, top, squareWidth, squareHeight, 9)
    ctx.fillStyle = badgeDiscColor
    ctx.fill()
    ctx.clip()
    drawPrompt(ctx, text, left + squareWidth / 2, top + squareHeight / 2, scale)
  }

  function drawStamp(image: HTMLImageElement, squareLeft: number, squareTop: number, degrees: number) {
    const size = 63 * scale
    // At scale 1, the stamp is 63 high and its centre is 24 below the top edge, so it starts 7.5
    // above the square and the clip trims it.
    const [centreX, centreY] = [squareLeft + 1.5 + size / 2, squareTop + 24 * scale]
    rotateAbout(ctx, centreX, centreY, degrees)
    ctx.globalAlpha = 0.55
    // Multiplying darkens what is below, so the prompt stays readable through the stamp.
    ctx.globalCompositeOperation = 'multiply'
    ctx.drawImage(image, centreX - size / 2, centreY - size / 2, size, size)
  }

  return {
    height,
    async paint(top) {
      keepFreeOfStars(contentLeft, top, contentWidth, height)
      const stampImages = await Promise.all(stampSeeds.map(seed => svgToImage(stampSvg(stamp, { size: 200, seed }))))
      cells.forEach(({ text, done }, index) => {
        const [row, column] = [Math.floor(index / squaresPerSide), index % squaresPerSide]
        const squareLeft = contentLeft + column * (squareWidth + gap)
        const squareTop = top + row * (squareHeight + gap)
        const stampImage = stampImages[index % stampImages.length]
        ctx.save()
        drawSquareAndClipToIt(text, squareLeft, squareTop)
        // The angles lie between -18 and 11 degrees. Square 0 gets -18, and square 1 gets 37 % 30
        // - 18 = -11.
        if (done && stampImage) drawStamp(stampImage, squareLeft, squareTop, stampRotation(index))
        ctx.restore()
      })
    },
  }
}

/**
 * Below this scale the squares go on shrinking but the text doesn't, so fewer lines may fit.
 */
const minTextScale = 0.66

/** Draws the text of a square. Long words are reduced in size, or broken if they would become too small. */
function drawPrompt(ctx: Context, text: string, centreX: number, centreY: number, scale: number) {
  const textScale = Math.max(minTextScale, scale)
  const maxWidth = squareWidth - 6
  const maxFontSize = 11.25 * textScale
  const minFontSize = 0.75 * maxFontSize
  const semiBoldFont = (size: number) => textFont(size, 600)
  const fontSize = Math.max(minFontSize, fittingFontSize(ctx, wordsOf(text), maxWidth, maxFontSize, semiBoldFont))
  const font = semiBoldFont(fontSize)
  // `wrapPrompt` measures with the current font of the context, so the font must be set before the
  // call.
  ctx.font = font

  const lineHeight = 13 * textScale
  const maxLines = Math.min(3, Math.floor(squareHeightAt(scale) / lineHeight))
  const lines = wrapPrompt(ctx, text, maxWidth, maxLines)
  const firstLineY = centreY - (lines.length - 1) / 2 * lineHeight
  const style = { font, colour: textColour, align: 'center', baseline: 'middle' } as const
  lines.forEach((line, i) => drawText(ctx, line, centreX, firstLineY + i * lineHeight, style))
}

/** Wraps a text. Non-breaking spaces, as in the Polish "w tytule", are kept if the text still fits. */
function wrapPrompt(ctx: Context, text: string, maxWidth: number, maxLines: number): string[] {
  const wrapWords = (words: string[]) =>
    wrapTextLines(ctx, words.map(word => breakWord(ctx, word, maxWidth)).join(' '), maxWidth)
  const fits = (words: string) => ctx.measureText(words).width <= maxWidth

  // Splitting at plain spaces only keeps words joined by a non-breaking space together, whereas
  // `wordsOf` splits at both.
  const inseparableWords = text.split(' ')
  const lines = wrapWords(inseparableWords.flatMap(words => fits(words) ? words : wordsOf(words)))
  // If there are too many lines, all non-breaking spaces are given up. Lines that are still left
  // over are dropped.
  return lines.length <= maxLines ? lines : wrapWords(wordsOf(text)).slice(0, maxLines)
}

/** Puts spaces into a word, so that each part fits a width. */
function breakWord(ctx: Context, word: string, maxWidth: number): string {
  const fullParts: string[] = []
  let part = ''
  for (const character of charactersOf(word)) {
    const isFull = ctx.measureText(part + character).width > maxWidth
    if (isFull) fullParts.push(part)
    part = isFull ? character : part + character
  }
  return [...fullParts, part].join(' ')
}

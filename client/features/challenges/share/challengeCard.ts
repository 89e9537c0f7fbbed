/*
 * Draws the share card of a challenge as a vertical stack of blocks. The content is first turned
 * into blocks with known heights, which are reduced if they are too tall for the card. Only then
 * are they painted from top to bottom, with the free height divided into equal gaps between them.
 */
import { contentBottom, contentTop } from '@/components/share/cards/layout'
import type { ShareCoverBook } from '@/components/share/engine/covers'
import { cardShape, type ShareFormat } from '@/components/share/engine/formats'
import { renderShareCard, type CardDrawContext } from '@/components/share/engine/renderShareCard'
import type { ShareThemeId } from '@/components/share/engine/themes'
import type { BlockContext, CardBlock } from '../body/blockContext'
import { challengeBodyBlocks } from '../body/bodyBlocks'
import type { CardBody } from '../body/cardBody'
import { coverFan, coverRow, figureRow, medallion, titleBlock, titleWithDate, type CardFinish } from './cardBlocks'

export interface ChallengeCardData {
  /** Text beside the logo. */
  label: string
  title: string
  /** Replaces the body if the challenge is finished. */
  finished: CardFinish | null
  body: CardBody
  /** At most three covers if the challenge is finished, otherwise four. */
  covers: ShareCoverBook[]
}

export const drawChallengeCard = (
  data: ChallengeCardData, format: ShareFormat, theme: ShareThemeId, scale: number,
): Promise<HTMLCanvasElement> =>
  renderShareCard({ format, theme, scale, label: data.label, draw: card => drawBlocks(card, data) })

const contentScales = { tall: 1, middle: 0.8, short: 0.66 }
/**
 * Serves both as the gap assumed when checking whether blocks fit, and as the lower limit when
 * painting, so blocks that pass the check can't overflow.
 */
const smallestGap = 6

async function drawBlocks(card: CardDrawContext, data: ChallengeCardData) {
  const { ctx, u: toPixels, height, palette, keepFree: keepFreeOfStars } = card
  // From here on, heights and positions are in card units, so the layout constants and block
  // heights can be used without conversion.
  ctx.scale(toPixels(1), toPixels(1))
  const availableHeight = contentBottom(height) - contentTop
  const scale = contentScales[cardShape(height)]
  const blocks = createFittingBlocks(data, { ctx, palette, keepFreeOfStars, scale }, availableHeight)

  const freeHeight = availableHeight - heightOf(blocks)
  // With 500 available and three blocks of 440 in total, the free 60 gives two gaps of 30. The
  // divisor is at least 1, so a single block doesn't divide by zero. If the blocks are too tall,
  // the free height is negative and the smallest gap applies.
  const gap = Math.max(smallestGap, freeHeight / Math.max(1, blocks.length - 1))
  let blockTop = contentTop
  for (const block of blocks) {
    // Waits for each block, so that blocks sharing the canvas context never paint at the same
    // time.
    await block.paint(blockTop)
    blockTop += block.height + gap
  }
}

const heightOf = (blocks: readonly CardBlock[]) => blocks.reduce((sum, { height }) => sum + height, 0)
const heightWithGaps = (blocks: readonly CardBlock[]) => heightOf(blocks) + smallestGap * (blocks.length - 1)

/** Creates the blocks of a card. If they don't fit, leaves out the covers, and then also shrinks the progress. */
function createFittingBlocks(data: ChallengeCardData, context: BlockContext, availableHeight: number): CardBlock[] {
  const blocks = createBlocks(data, context)
  if (heightWithGaps(blocks) <= availableHeight) return blocks

  const dataWithoutCovers = { ...data, covers: [] }
  const blocksWithoutCovers = createBlocks(dataWithoutCovers, context)
  const isFinished = data.finished !== null
  // A finished card has no progress part to shrink, so it is returned without covers even if it is
  // still too tall.
  if (isFinished || heightWithGaps(blocksWithoutCovers) <= availableHeight) return blocksWithoutCovers

  const progressScale = progressScaleThatFits(dataWithoutCovers, context, availableHeight)
  return createBlocks(dataWithoutCovers, context, progressScale)
}

/** Height grows linearly with scale, so two heights give the scale that fits. */
function progressScaleThatFits(data: ChallengeCardData, context: BlockContext, availableHeight: number): number {
  // The blocks created here are only measured, never painted.
  const heightAt = (progressScale: number) => heightWithGaps(createBlocks(data, context, progressScale))
  const { scale } = context
  const fullHeight = heightAt(scale)
  const heightPerScale = (fullHeight - heightAt(scale / 2)) / (scale / 2)
  const excessHeight = fullHeight - availableHeight
  // With scale 1, a height of 700 that drops to 400 at half scale gives 600 per unit of scale. If
  // 580 is available, the excess of 120 leads to 1 - 120 / 600 = 0.8.
  return scale - excessHeight / heightPerScale
}

function createBlocks(data: ChallengeCardData, context: BlockContext, progressScale = context.scale): CardBlock[] {
  const { title, finished: finishedContent, body: progress, covers } = data
  if (finishedContent) {
    const badge = medallion(finishedContent, context)
    const heading = titleWithDate(title, finishedContent.date, context)
    const figures = figureRow(finishedContent, context)
    return covers.length ? [badge, heading, coverFan(covers, context), figures] : [badge, heading, figures]
  }
  // Only the progress blocks get the reduced scale. The title keeps that of the context, so its
  // height stays constant while a fitting scale is calculated.
  const progressBlocks = challengeBodyBlocks(progress, { ...context, scale: progressScale })
  const blocks = [titleBlock(title, context), ...progressBlocks]
  return covers.length ? [...blocks, coverRow(covers, context)] : blocks
}

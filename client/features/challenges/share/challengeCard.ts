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
  /** At most three covers if it is finished, otherwise four. */
  covers: ShareCoverBook[]
}

export const drawChallengeCard = (
  data: ChallengeCardData, format: ShareFormat, theme: ShareThemeId, scale: number,
): Promise<HTMLCanvasElement> =>
  renderShareCard({ format, theme, scale, label: data.label, draw: card => drawBlocks(card, data) })

const contentScales = { tall: 1, middle: 0.8, short: 0.66 }
const smallestGap = 6

async function drawBlocks({ ctx, u: toPixels, height, palette, keepFree }: CardDrawContext, data: ChallengeCardData) {
  ctx.scale(toPixels(1), toPixels(1))
  const availableHeight = contentBottom(height) - contentTop
  const scale = contentScales[cardShape(height)]
  const blocks = createFittingBlocks(data, { ctx, palette, keepFree, scale }, availableHeight)

  const freeHeight = availableHeight - heightOf(blocks)
  const gap = Math.max(smallestGap, freeHeight / Math.max(1, blocks.length - 1))
  let top = contentTop
  for (const block of blocks) {
    await block.paint(top)
    top += block.height + gap
  }
}

const heightOf = (blocks: readonly CardBlock[]) => blocks.reduce((sum, { height }) => sum + height, 0)
const heightWithGaps = (blocks: readonly CardBlock[]) => heightOf(blocks) + smallestGap * (blocks.length - 1)

/** Creates the blocks of a card. If they are too high, the covers are left out, and then the progress is reduced. */
function createFittingBlocks(data: ChallengeCardData, context: BlockContext, availableHeight: number): CardBlock[] {
  const blocks = createBlocks(data, context)
  if (heightWithGaps(blocks) <= availableHeight) return blocks

  const dataWithoutCovers = { ...data, covers: [] }
  const fewerBlocks = createBlocks(dataWithoutCovers, context)
  const fullHeight = heightWithGaps(fewerBlocks)
  if (data.finished || fullHeight <= availableHeight) return fewerBlocks

  // Heights are linear in the scale, so the fitting one can be interpolated from two of them.
  const { scale } = context
  const heightAtHalfScale = heightWithGaps(createBlocks(dataWithoutCovers, context, scale / 2))
  const excessHeight = fullHeight - availableHeight
  const heightSavedByHalving = fullHeight - heightAtHalfScale
  const fittingScale = scale - excessHeight / heightSavedByHalving * scale / 2
  return createBlocks(dataWithoutCovers, context, fittingScale)
}

function createBlocks(
  { title, finished, body, covers }: ChallengeCardData, context: BlockContext, bodyScale = context.scale,
): CardBlock[] {
  if (finished) {
    const badge = medallion(finished, context)
    const heading = titleWithDate(title, finished.date, context)
    const figures = figureRow(finished, context)
    return covers.length ? [badge, heading, coverFan(covers, context), figures] : [badge, heading, figures]
  }
  const blocks = [titleBlock(title, context), ...challengeBodyBlocks(body, { ...context, scale: bodyScale })]
  return covers.length ? [...blocks, coverRow(covers, context)] : blocks
}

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
  renderShareCard({ format, theme, scale, label: data.label, draw: card => draw(card, data) })

const factors = { tall: 1, middle: 0.8, short: 0.66 }
const smallestGap = 6

async function draw({ ctx, u, height, palette, keepFree }: CardDrawContext, data: ChallengeCardData) {
  ctx.scale(u(1), u(1))
  const room = contentBottom(height) - contentTop
  const blocks = arrange(data, { ctx, palette, keepFree, factor: factors[cardShape(height)] }, room)
  const free = room - heightOf(blocks)
  const gap = Math.max(smallestGap, free / Math.max(1, blocks.length - 1))
  let top = contentTop
  for (const block of blocks) {
    await block.paint(top)
    top += block.height + gap
  }
}

const heightOf = (blocks: readonly CardBlock[]) => blocks.reduce((sum, { height }) => sum + height, 0)
const spaceFor = (blocks: readonly CardBlock[]) => heightOf(blocks) + smallestGap * (blocks.length - 1)

/** Returns the blocks of a card. If they are too high, the covers are left out, and then the progress is reduced. */
function arrange(card: ChallengeCardData, sheet: BlockContext, room: number): CardBlock[] {
  const whole = blocksOf(card, sheet)
  if (spaceFor(whole) <= room) return whole
  const bare = { ...card, covers: [] }
  const blocks = blocksOf(bare, sheet)
  if (card.finished || spaceFor(blocks) <= room) return blocks

  // Heights are linear in the factor, so the fitting one can be interpolated from two of them.
  const { factor } = sheet
  const [full, half] = [spaceFor(blocks), spaceFor(blocksOf(bare, sheet, factor / 2))]
  return blocksOf(bare, sheet, factor - (full - room) / (full - half) * factor / 2)
}

function blocksOf(
  { title, finished, body, covers }: ChallengeCardData, sheet: BlockContext, bodyFactor = sheet.factor,
): CardBlock[] {
  if (finished) {
    return [
      medallion(finished, sheet),
      titleWithDate(title, finished.date, sheet),
      ...covers.length ? [coverFan(covers, sheet)] : [],
      figureRow(finished, sheet),
    ]
  }
  return [
    titleBlock(title, sheet),
    ...challengeBodyBlocks(body, { ...sheet, factor: bodyFactor }),
    ...covers.length ? [coverRow(covers, sheet)] : [],
  ]
}

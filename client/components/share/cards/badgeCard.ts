import { fillDisc, hexToRgba, svgToImage, type Context } from '../engine/canvas'
import { displayFont, textFont } from '../engine/fonts'
import { cardShape, type ShareFormat } from '../engine/formats'
import { renderShareCard, type CardDrawContext } from '../engine/renderShareCard'
import { fitTextLines, drawEllipsizedText, drawStyledText } from '../engine/text'
import type { ShareThemeColors, ShareThemeId } from '../engine/themes'
import { drawBadgeLadder, ladderHeight, type BadgeLadderStep } from './badgeLadder'
import { badgeDiscColor, badgeSvg, type BadgePicture } from './badgeSvg'
import { centre, contentBottom, contentTop, drawRule, evenGap, drawFigureWithCaption } from './layout'

export interface BadgeCardModel {
  badge: BadgePicture
  kicker: string | null
  title: string
  fact: string | null
  /** Also shows levels that aren't reached yet. */
  all: boolean
  ladder: BadgeLadderStep[]
  /** Date on which the badge was earned. */
  date: string | null
  /** Text under the date. */
  earned: string
}

export const drawBadgeCard = (
  model: BadgeCardModel, format: ShareFormat, theme: ShareThemeId, scale: number, label: string,
): Promise<HTMLCanvasElement> =>
  renderShareCard({ format, theme, scale, label, draw: card => draw(card, model) })

const factFont = textFont(19.5)
const dateHeight = 52

async function draw({ ctx, u, height, palette }: CardDrawContext, model: BadgeCardModel) {
  ctx.scale(u(1), u(1))
  ctx.textAlign = 'center'
  const { disc, titleSize, facts, ladder, gap } = arrange(ctx, model, height)

  let y = contentTop + gap
  await drawDisc(ctx, model, y, disc, palette)
  y += disc + 12 + gap
  if (model.kicker) {
    drawStyledText(ctx, model.kicker, centre, y + 14, { font: textFont(16.5, 600), colour: palette.accent })
    y += 22
  }

  drawEllipsizedText(ctx, model.title, centre, y + 0.85 * titleSize, 320, {
    font: displayFont(titleSize), colour: palette.light,
  })
  y += 1.05 * titleSize
  facts.forEach((line, i) => {
    drawStyledText(ctx, line, centre, y + 21 + 24 * i, { font: factFont, colour: palette.light, alpha: 0.85 })
  })
  y += factsHeight(facts)

  if (ladder.length) drawBadgeLadder(ctx, ladder, y + gap, palette)
  if (model.date) drawDate(ctx, model.date, model.earned, contentBottom(height) - dateHeight, palette)
}

function arrange(ctx: Context, { all, ladder, fact, title, kicker, date }: BadgeCardModel, height: number) {
  const shape = cardShape(height)
  const steps = all && shape !== 'short' && ladder.length > 1 ? ladder : []
  ctx.font = factFont
  const facts = fitTextLines(ctx, fact ?? '', 2, 312)
  const disc = {
    tall: 204,
    middle: steps.length ? 112 : 150,
    short: facts.length === 2 ? 84 : 104,
  }[shape]

  const fullSize = { tall: 48, middle: 40, short: 34 }[shape]
  ctx.font = displayFont(fullSize)
  const fitting = fullSize * 310 / ctx.measureText(title).width
  const titleSize = Math.max(0.6 * fullSize, Math.min(fullSize, fitting))

  const texts = (kicker ? 22 : 0) + 1.05 * titleSize + factsHeight(facts)
  const blocks = [disc + 12, texts, steps.length ? ladderHeight : 0, date ? dateHeight : 0]
  return { disc, titleSize, facts, ladder: steps, gap: Math.max(6, Math.min(36, evenGap(blocks, height))) }
}

const factsHeight = (lines: string[]) => lines.length ? 24 * lines.length + 2 : 0

async function drawDisc(
  ctx: Context, { badge, all }: BadgeCardModel, top: number, size: number, { accent }: ShareThemeColors,
) {
  const middle = top + 6 + size / 2
  fillDisc(ctx, centre, middle, size / 2 + 6, hexToRgba(accent, 0.25))
  fillDisc(ctx, centre, middle, size / 2, badgeDiscColor)

  const side = 116 / 136 * size
  const pixels = Math.round(2 * side * ctx.getTransform().a)
  const picture = await svgToImage(badgeSvg(badge, pixels, { gold: true, unreached: all }))
  ctx.drawImage(picture, centre - side / 2, middle - side / 2, side, side)
}

function drawDate(ctx: Context, date: string, earned: string, top: number, palette: ShareThemeColors) {
  drawRule(ctx, top, palette)
  drawFigureWithCaption(ctx, palette, centre, { text: date, y: top + 32, size: 27 }, { text: earned, y: top + 54 })
}

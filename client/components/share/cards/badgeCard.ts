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
const factLineHeight = 24
const kickerHeight = 22
const titleLineHeight = 1.05
const dateHeight = 52
const discRingWidth = 6

async function draw({ ctx, u, height, palette }: CardDrawContext, model: BadgeCardModel) {
  ctx.scale(u(1), u(1))
  ctx.textAlign = 'center'
  const { discSize, titleSize, factLines, ladder, gap } = calculateLayout(ctx, model, height)

  let y = contentTop + gap
  await drawDisc(ctx, model, y, discSize, palette)
  y += discSize + 2 * discRingWidth + gap

  if (model.kicker) {
    drawStyledText(ctx, model.kicker, centre, y + 14, { font: textFont(16.5, 600), colour: palette.accent })
    y += kickerHeight
  }

  const titleStyle = { font: displayFont(titleSize), colour: palette.light }
  drawEllipsizedText(ctx, model.title, centre, y + 0.85 * titleSize, 320, titleStyle)
  y += titleLineHeight * titleSize

  factLines.forEach((line, i) => {
    const baseline = y + 21 + factLineHeight * i
    drawStyledText(ctx, line, centre, baseline, { font: factFont, colour: palette.light, alpha: 0.85 })
  })
  y += factsHeight(factLines)

  if (ladder.length) drawBadgeLadder(ctx, ladder, y + gap, palette)
  if (model.date) drawDate(ctx, model.date, model.earned, contentBottom(height) - dateHeight, palette)
}

function calculateLayout(ctx: Context, { all, ladder, fact, title, kicker, date }: BadgeCardModel, height: number) {
  const shape = cardShape(height)
  const showsLadder = all && shape !== 'short' && ladder.length > 1
  ctx.font = factFont
  const factLines = fitTextLines(ctx, fact ?? '', 2, 312)
  const discSize = {
    tall: 204,
    middle: showsLadder ? 112 : 150,
    short: factLines.length === 2 ? 84 : 104,
  }[shape]
  const titleSize = fittingTitleSize(ctx, title, { tall: 48, middle: 40, short: 34 }[shape])

  const textHeight = (kicker ? kickerHeight : 0) + titleLineHeight * titleSize + factsHeight(factLines)
  const blocks = [discSize + 2 * discRingWidth, textHeight, showsLadder ? ladderHeight : 0, date ? dateHeight : 0]
  const gap = Math.max(6, Math.min(36, evenGap(blocks, height)))
  return { discSize, titleSize, factLines, ladder: showsLadder ? ladder : [], gap }
}

function fittingTitleSize(ctx: Context, title: string, fullSize: number): number {
  ctx.font = displayFont(fullSize)
  const sizeThatFits = fullSize * 310 / ctx.measureText(title).width
  return Math.max(0.6 * fullSize, Math.min(fullSize, sizeThatFits))
}

const factsHeight = (lines: string[]) => lines.length ? factLineHeight * lines.length + 2 : 0

async function drawDisc(
  ctx: Context, { badge, all }: BadgeCardModel, top: number, size: number, { accent }: ShareThemeColors,
) {
  const radius = size / 2
  const middle = top + discRingWidth + radius
  fillDisc(ctx, centre, middle, radius + discRingWidth, hexToRgba(accent, 0.25))
  fillDisc(ctx, centre, middle, radius, badgeDiscColor)

  const badgeSize = 116 / 136 * size
  const badgePixels = Math.round(2 * badgeSize * ctx.getTransform().a)
  const picture = await svgToImage(badgeSvg(badge, badgePixels, { gold: true, unreached: all }))
  ctx.drawImage(picture, centre - badgeSize / 2, middle - badgeSize / 2, badgeSize, badgeSize)
}

function drawDate(ctx: Context, date: string, earned: string, top: number, palette: ShareThemeColors) {
  drawRule(ctx, top, palette)
  drawFigureWithCaption(ctx, palette, centre, { text: date, y: top + 32, size: 27 }, { text: earned, y: top + 54 })
}

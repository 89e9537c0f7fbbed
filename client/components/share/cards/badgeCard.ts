/*
 * Draws a share card for a badge: the badge on a disc, an optional kicker, the title, a fact, an
 * optional row of levels and an optional date. drawContent first scales the context, so that the
 * other functions can work in design units. calculateLayout then measures the texts and picks the
 * sizes and one common gap before anything is drawn, because the gap depends on the heights of the
 * blocks. Drawing moves down from the top, except for the date, which is fixed to the bottom.
 */
import { fillDisc, hexToRgba, svgToImage, type Context } from '../engine/canvas'
import { displayFont, textFont } from '../engine/fonts'
import { cardShape, type ShareFormat } from '../engine/formats'
import { renderShareCard, type CardDrawContext } from '../engine/renderShareCard'
import { fitTextLines, drawEllipsizedText, drawStyledText } from '../engine/text'
import type { ShareThemeColors, ShareThemeId } from '../engine/themes'
import { drawBadgeLadder, ladderHeight, type BadgeLadderStep } from './badgeLadder'
import { badgeDiscColor, badgeSvg, type BadgePicture } from './badgeSvg'
import { centreX, contentBottom, contentTop, drawRule, evenGap, drawFigureWithCaption } from './layout'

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
  renderShareCard({ format, theme, scale, label, draw: card => drawContent(card, model) })

// Sizes in design units. The baseline and line height of the title are relative to its font size.
const discRingWidth = 6
const relativeBadgeSize = 116 / 136
const kickerLayout = { font: textFont(16.5, 600), baseline: 14, height: 22 }
const maxTitleSizes = { tall: 48, middle: 40, short: 34 }
const titleLayout = { maxWidth: 320, baseline: 0.85, lineHeight: 1.05 }
const factLayout = { font: textFont(19.5), maxWidth: 312, maxLines: 2, baseline: 21, lineHeight: 24 }
const dateLayout = { height: 52, dateBaseline: 32, dateSize: 27, captionBaseline: 54 }
const minGap = 6
const maxGap = 36

async function drawContent({ ctx, u: toPixels, height, palette }: CardDrawContext, model: BadgeCardModel) {
  // Has to come first: the layout is in design units, and drawBadgeOnDisc reads the scale back
  // from the context.
  ctx.scale(toPixels(1), toPixels(1))
  ctx.textAlign = 'center'
  const { discSize, titleSize, factLines, levelSteps, gap } = calculateLayout(ctx, model, height)

  let y = contentTop + gap
  await drawBadgeOnDisc(ctx, model, y, discSize, hexToRgba(palette.accent, 0.25))
  // The ring lies outside the disc, so it adds its width at the top and at the bottom.
  y += discSize + 2 * discRingWidth + gap

  if (model.kicker) {
    const kickerStyle = { font: kickerLayout.font, colour: palette.accent }
    drawStyledText(ctx, model.kicker, centreX, y + kickerLayout.baseline, kickerStyle)
    y += kickerLayout.height
  }

  const titleStyle = { font: displayFont(titleSize), colour: palette.light }
  drawEllipsizedText(ctx, model.title, centreX, y + titleLayout.baseline * titleSize, titleLayout.maxWidth, titleStyle)
  y += titleLayout.lineHeight * titleSize

  const factStyle = { font: factLayout.font, colour: palette.light, alpha: 0.85 }
  factLines.forEach((line, i) => {
    drawStyledText(ctx, line, centreX, y + factLayout.baseline + factLayout.lineHeight * i, factStyle)
  })
  // Must advance by the same height that calculateLayout assumed for the facts, or else the ladder
  // would shift.
  y += factsHeight(factLines)

  if (levelSteps.length) drawBadgeLadder(ctx, levelSteps, y + gap, palette)
  if (model.date) drawDate(ctx, model.date, model.earned, contentBottom(height) - dateLayout.height, palette)
}

function calculateLayout(ctx: Context, model: BadgeCardModel, height: number) {
  const { all: showsAllLevels, ladder: levelSteps, fact, title, kicker, date } = model
  const shape = cardShape(height)
  // A ladder needs at least two levels, and a short card has none. In the other cases the result
  // contains an empty list, so drawContent has only the length to check.
  const showsLadder = showsAllLevels && shape !== 'short' && levelSteps.length > 1
  ctx.font = factLayout.font
  const factLines = fitTextLines(ctx, fact ?? '', factLayout.maxLines, factLayout.maxWidth)
  const discSize = discSizeFor(shape, showsLadder, factLines.length)
  const titleSize = titleSizeFor(ctx, title, maxTitleSizes[shape])

  const kickerHeight = kicker ? kickerLayout.height : 0
  const textHeight = kickerHeight + titleLayout.lineHeight * titleSize + factsHeight(factLines)
  const discHeight = discSize + 2 * discRingWidth
  // Parts that are left out count as 0 high. For a tall card with a 48-point title, a kicker and
  // two fact lines, the disc takes 216 units and the text 22 + 50.4 + 50 = 122.4.
  const blocks = [discHeight, textHeight, showsLadder ? ladderHeight : 0, date ? dateLayout.height : 0]
  // The lower limit keeps the blocks apart on a crowded card, and the upper one keeps them
  // together on an empty one.
  const gap = Math.max(minGap, Math.min(maxGap, evenGap(blocks, height)))
  return { discSize, titleSize, factLines, levelSteps: showsLadder ? levelSteps : [], gap }
}

/**
 * The disc makes room for other content: for the ladder on a middle card, and for a second fact
 * line on a short one. A tall card has the same disc in both cases.
 */
function discSizeFor(shape: ReturnType<typeof cardShape>, hasLadder: boolean, factLineCount: number): number {
  if (shape === 'tall') return 204
  if (shape === 'middle') return hasLadder ? 112 : 150
  return factLineCount === 2 ? 84 : 104
}

function titleSizeFor(ctx: Context, title: string, maxSize: number): number {
  ctx.font = displayFont(maxSize)
  // Text width grows in proportion to the font size, so one measurement is enough. A title 400
  // wide at size 48 gets 37.2. One that is 620 wide would need 24, but is kept at 28.8 and left to
  // drawEllipsizedText. An empty title gives Infinity and so the full size.
  const sizeThatFits = maxSize * 310 / ctx.measureText(title).width
  return Math.max(0.6 * maxSize, Math.min(maxSize, sizeThatFits))
}

const factsHeight = (lines: string[]) => lines.length ? factLayout.lineHeight * lines.length + 2 : 0

async function drawBadgeOnDisc(ctx: Context, model: BadgeCardModel, top: number, size: number, ringColour: string) {
  const radius = size / 2
  const middle = top + discRingWidth + radius
  // The translucent disc is 6 units larger and is drawn first, so that only its edge remains
  // visible as a ring.
  fillDisc(ctx, centreX, middle, radius + discRingWidth, ringColour)
  fillDisc(ctx, centreX, middle, radius, badgeDiscColor)

  const badgeSize = relativeBadgeSize * size
  const pixelsPerUnit = ctx.getTransform().a
  // Renders the SVG at twice the size it has on the canvas, for sharp edges. A disc of 204 has a
  // badge of 174 units; at 2 pixels per unit, that gives a picture of 696 pixels.
  const doublePixelSize = Math.round(2 * badgeSize * pixelsPerUnit)
  const picture = await svgToImage(badgeSvg(model.badge, doublePixelSize, { gold: true, unreached: model.all }))
  ctx.drawImage(picture, centreX - badgeSize / 2, middle - badgeSize / 2, badgeSize, badgeSize)
}

function drawDate(ctx: Context, date: string, caption: string, top: number, palette: ShareThemeColors) {
  drawRule(ctx, top, palette)
  const dateFigure = { text: date, y: top + dateLayout.dateBaseline, size: dateLayout.dateSize }
  drawFigureWithCaption(ctx, palette, centreX, dateFigure, { text: caption, y: top + dateLayout.captionBaseline })
}

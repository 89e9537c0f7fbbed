/*
 * Composes the share image on a canvas: background, logo and period at the top, the cases in a
 * grid, and figures at the bottom. Pictures, wall colours and fonts are loaded before the first
 * stroke, and later layers cover earlier ones. Coordinates are those of the share format, while
 * the canvas itself is larger or smaller by `scale`. The result is tested for readability and, if
 * necessary, drawn a second time without real covers.
 */
import type { SkinId } from '@contract/bookcases'
import type { Colour } from '@contract/records'
import { sampleCaseColors } from '@/components/bookcase/sampleCaseColors'
import { createShareCanvas, loadImage, type Context } from '@/components/share/engine/canvas'
import { displayFont, loadFonts, textFont } from '@/components/share/engine/fonts'
import { shareFormats, type ShareFormat } from '@/components/share/engine/formats'
import { drawLogoMark } from '@/components/share/engine/logo'
import { setTextFontForDigits } from '@/components/share/engine/textRecording'
import { shareThemes, type ShareThemeId } from '@/components/share/engine/themes'
import type { CasePage } from '@/utils/bookcase/bookcaseCases'
import { caseImageUrl } from '@/utils/bookcase/bookcaseGeometry'
import { cardMargin, layoutCases, unitOf } from './cardLayout'
import { drawBackground } from './drawBackground'
import { drawCase, type CaseLook } from './drawCase'

export interface Figure {
  value: string
  label: string
}

/**
 * `realCovers` is left out because `drawBookcaseCard` decides it for each attempt.
 */
export interface BookcaseCard extends Omit<CaseLook, 'realCovers'> {
  pages: CasePage[]
  /** Texts of the name plates of each case. */
  plates: (string | null)[][]
  /** Period shown in the image. */
  label: string
  figures: Figure[]
}

/**
 * Holds promises rather than finished pictures, so simultaneous requests for a skin share one
 * download.
 */
const skinPictures = new Map<SkinId, Promise<HTMLImageElement>>()

/** Loads the picture of a skin once. */
function loadSkinPicture(skin: SkinId): Promise<HTMLImageElement> {
  const knownPicture = skinPictures.get(skin)
  if (knownPicture) return knownPicture
  const picture = loadImage(caseImageUrl(skin))
  skinPictures.set(skin, picture)
  // Forgets a failed download, so the next image tries again. Callers still receive the rejection
  // through the returned promise.
  picture.catch(() => skinPictures.delete(skin))
  return picture
}

/** Draws the image. If a cover prevents exporting the canvas, generated covers are used for all books. */
export async function drawBookcaseCard(card: BookcaseCard, format: ShareFormat, theme: ShareThemeId, scale: number) {
  const canvas = await drawCard(card, format, theme, scale, true)
  return isReadable(canvas) ? canvas : drawCard(card, format, theme, scale, false)
}

function isReadable(canvas: HTMLCanvasElement): boolean {
  try {
    // Reading throws if an image from another origin has tainted the canvas. The taint applies to
    // the whole canvas, so one pixel is enough.
    return !!canvas.getContext('2d')?.getImageData(0, 0, 1, 1)
  } catch {
    return false
  }
}

async function drawCard(
  card: BookcaseCard, format: ShareFormat, theme: ShareThemeId, scale: number, realCovers: boolean,
): Promise<HTMLCanvasElement> {
  const { skin, pages, plates, label, figures } = card
  const palette = shareThemes[theme]
  const { width, height } = shareFormats[format]
  const { canvas, ctx } = createShareCanvas(Math.round(width * scale), Math.round(height * scale))
  // From here on, all drawing uses the unscaled width and height of the format.
  ctx.scale(scale, scale)
  ctx.imageSmoothingQuality = 'high'
  // Wall colours are optional: if sampling fails, null leaves the empty slots as they are in the
  // picture. A failed picture rejects the whole drawing.
  const [picture, wallColours] = await Promise.all([
    loadSkinPicture(skin),
    sampleCaseColors(skin).catch(() => null),
    loadFonts([displayFont(40), displayFont(40, '700'), textFont(40, 500), textFont(40, 600)]),
  ])

  drawBackground(ctx, width, height, palette)
  await drawHead(ctx, width, label, palette.accent)
  // Places are created for exactly as many cases as there are pages, so the index also finds the
  // page and its plates.
  for (const [index, bounds] of layoutCases(format, pages.length).entries()) {
    const page = pages[index]
    if (page) await drawCase(ctx, bounds, page, plates[index] ?? [], { ...card, realCovers, picture, wallColours })
  }
  setTextFontForDigits(ctx)
  drawFigures(ctx, width, height, figures, palette.light)
  return canvas
}

async function drawHead(ctx: Context, width: number, period: string, colour: Colour) {
  const unit = unitOf(width)
  await drawLogoMark(ctx, cardMargin * unit, 12 * unit, 20 * unit, colour)
  ctx.textAlign = 'right'
  ctx.textBaseline = 'middle'
  ctx.font = textFont(12 * unit, 600)
  ctx.fillStyle = colour
  // The text ends at 200 units and may reach back to 92, well clear of the logo, which starts at
  // 14. A longer text is squeezed to fit.
  const maxWidth = 108 * unit
  ctx.fillText(period, width - cardMargin * unit, 22 * unit, maxWidth)
}

function drawFigures(ctx: Context, width: number, height: number, figures: Figure[], colour: string) {
  const unit = unitOf(width)
  ctx.fillStyle = colour
  ctx.textBaseline = 'alphabetic'
  figures.forEach(({ value, label }, index) => {
    const { textAlign, x } = figurePosition(index, figures.length, width)
    ctx.textAlign = textAlign
    ctx.font = displayFont(24 * unit)
    ctx.fillText(value, x, height - 32 * unit)
    ctx.font = textFont(11 * unit, 500)
    ctx.fillText(label, x, height - 12 * unit)
  })
}

/**
 * Three figures stand left, centre and right. A single one stands left, as that check comes first.
 * With more than three, the middle ones would lie on top of each other.
 */
function figurePosition(index: number, count: number, width: number): { textAlign: CanvasTextAlign, x: number } {
  const margin = cardMargin * unitOf(width)
  if (index === 0) return { textAlign: 'left', x: margin }
  if (index === count - 1) return { textAlign: 'right', x: width - margin }
  return { textAlign: 'center', x: width / 2 }
}

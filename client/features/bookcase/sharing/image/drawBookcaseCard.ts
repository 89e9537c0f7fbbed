import type { SkinId } from '@contract/bookcases'
import { sampleCaseColors } from '@/components/bookcase/sampleCaseColors'
import { createShareCanvas, loadImage, type Context } from '@/components/share/engine/canvas'
import { displayFont, loadFonts, textFont } from '@/components/share/engine/fonts'
import { shareFormats, type ShareFormat } from '@/components/share/engine/formats'
import { drawLogoMark } from '@/components/share/engine/logo'
import { setFiguresInTextFace } from '@/components/share/engine/textRecording'
import { shareThemes, type ShareThemeId } from '@/components/share/engine/themes'
import type { CasePage } from '@/utils/bookcase/bookcaseCases'
import { caseImageUrl } from '@/utils/bookcase/bookcaseGeometry'
import { layoutCases, unitOf } from './cardLayout'
import { drawBackground } from './drawBackground'
import { drawCase, type CaseLook } from './drawCase'

export interface Figure {
  value: string
  label: string
}

export interface BookcaseCard extends Omit<CaseLook, 'realCovers'> {
  pages: CasePage[]
  /** Texts of the name plates of each case. */
  plates: (string | null)[][]
  /** Period shown in the image. */
  label: string
  figures: Figure[]
}

const paintings = new Map<SkinId, Promise<HTMLImageElement>>()

/** Loads the picture of a skin once. */
function loadPainting(skin: SkinId): Promise<HTMLImageElement> {
  const known = paintings.get(skin)
  if (known) return known
  const painting = loadImage(caseImageUrl(skin))
  paintings.set(skin, painting)
  painting.catch(() => paintings.delete(skin))
  return painting
}

/** Draws the image. If a cover prevents exporting the canvas, generated covers are used for all books. */
export async function drawBookcaseCard(card: BookcaseCard, format: ShareFormat, theme: ShareThemeId, scale: number) {
  const canvas = await drawWith(card, format, theme, scale, true)
  return isReadable(canvas) ? canvas : drawWith(card, format, theme, scale, false)
}

function isReadable(canvas: HTMLCanvasElement): boolean {
  try {
    return !!canvas.getContext('2d')?.getImageData(0, 0, 1, 1)
  } catch {
    return false
  }
}

async function drawWith(
  card: BookcaseCard, format: ShareFormat, theme: ShareThemeId, scale: number, realCovers: boolean,
): Promise<HTMLCanvasElement> {
  const { skin, pages, plates, label, figures } = card
  const palette = shareThemes[theme]
  const { width, height } = shareFormats[format]
  const unit = unitOf(width)
  const { canvas, ctx } = createShareCanvas(Math.round(width * scale), Math.round(height * scale))
  ctx.scale(scale, scale)
  ctx.imageSmoothingQuality = 'high'
  const [art, walls] = await Promise.all([
    loadPainting(skin),
    sampleCaseColors(skin).catch(() => null),
    loadFonts([displayFont(40), displayFont(40, '700'), textFont(40, 500), textFont(40, 600)]),
  ])

  drawBackground(ctx, width, height, palette)
  await drawLogoMark(ctx, 14 * unit, 12 * unit, 20 * unit, palette.accent)
  ctx.textAlign = 'right'
  ctx.textBaseline = 'middle'
  ctx.font = textFont(12 * unit, 600)
  ctx.fillStyle = palette.accent
  ctx.fillText(label, width - 14 * unit, 22 * unit, 108 * unit) // Maximum width beside the wordmark.

  for (const [index, place] of layoutCases(format, pages.length).entries()) {
    const page = pages[index]
    if (page) await drawCase(ctx, place, page, plates[index] ?? [], { ...card, realCovers, art, walls })
  }
  setFiguresInTextFace(ctx)
  drawFigures(ctx, width, height, figures, palette.light)
  return canvas
}

function drawFigures(ctx: Context, width: number, height: number, figures: Figure[], colour: string) {
  const unit = unitOf(width)
  ctx.fillStyle = colour
  ctx.textBaseline = 'alphabetic'
  figures.forEach(({ value, label }, index) => {
    const isLast = index === figures.length - 1
    ctx.textAlign = index === 0 ? 'left' : isLast ? 'right' : 'center'
    const x = index === 0 ? 14 * unit : isLast ? width - 14 * unit : width / 2
    ctx.font = displayFont(24 * unit)
    ctx.fillText(value, x, height - 32 * unit)
    ctx.font = textFont(11 * unit, 500)
    ctx.fillText(label, x, height - 12 * unit)
  })
}

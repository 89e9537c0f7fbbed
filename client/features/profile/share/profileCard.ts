import { initialOf } from '@contract/characters'
import { fillDisc, loadImage, type Context } from '@/components/share/engine/canvas'
import { drawBookCover } from '@/components/share/engine/covers'
import { displayFont, textFont } from '@/components/share/engine/fonts'
import { designWidth, type ShareFormat } from '@/components/share/engine/formats'
import { renderShareCard, type CardDrawContext } from '@/components/share/engine/renderShareCard'
import { fittingSize, drawEllipsizedText, drawStyledText } from '@/components/share/engine/text'
import type { ShareThemeId } from '@/components/share/engine/themes'
import { apiAssetUrl } from '@/core/api'

export interface ProfileCard {
  name: string
  /** Username and date of signing up. */
  handle: string
  avatarUrl: string | null
  covers: { title: string, author?: string, coverUrl: string | null }[]
  figures: { n: string, label: string }[]
}

export const drawProfileCard = (
  model: ProfileCard, format: ShareFormat, theme: ShareThemeId, scale: number, label: string,
): Promise<HTMLCanvasElement> =>
  renderShareCard({ format, theme, scale, label, draw: card => draw(card, model) })

// In design units, like all values here.
const margin = 24
const logoHeight = 66
const bottom = 22
const leastGap = 14
const headHeight = 182
const coversHeight = 104
const figuresHeight = 73

/** Calculates the scale at which the content fits, and equal gaps. */
export function profileLayout(height: number, hasCovers: boolean): { k: number, gap: number } {
  const content = headHeight + (hasCovers ? coversHeight : 0) + figuresHeight
  const gaps = hasCovers ? 3 : 2
  const room = height - bottom - logoHeight
  const k = Math.min(1, (room - leastGap * gaps) / content)
  return { k, gap: (room - content * k) / gaps }
}

async function draw(
  { ctx, u, height, palette }: CardDrawContext, { name, handle, avatarUrl, covers, figures }: ProfileCard,
) {
  ctx.scale(u(1), u(1))
  ctx.textAlign = 'center'
  const centre = designWidth / 2
  const width = designWidth - 2 * margin
  const { k, gap } = profileLayout(height, covers.length > 0)
  /** Baseline of a text whose top is at `top`. */
  const lineOf = (top: number, size: number) => top + 0.85 * size

  let y = logoHeight + gap
  await drawPortrait(ctx, { name, avatarUrl }, centre, y + 48 * k, 48 * k)
  y += 106 * k

  drawEllipsizedText(ctx, name, centre, lineOf(y, 48 * k), width, { font: displayFont(48 * k), colour: palette.light })
  y += 58 * k
  const quiet = { font: textFont(18 * k, 400), colour: palette.light, alpha: 0.85 }
  drawEllipsizedText(ctx, handle, centre, lineOf(y, 18 * k), width, quiet)
  y += 18 * k + gap

  if (covers.length) {
    const step = (69 + 9) * k
    const left = centre - (covers.length * step - 9 * k) / 2
    for (const [index, book] of covers.entries()) {
      await drawBookCover(ctx, book, left + index * step, y, 69 * k, { shadow: true, radius: 4 * k })
    }
    y += coversHeight * k + gap
  }

  ctx.save()
  ctx.globalAlpha = 0.3
  ctx.fillStyle = palette.accent
  ctx.fillRect(margin, y, width, Math.max(1.5 * k, 1 / u(1)))
  ctx.restore()
  y += 15 * k

  const column = width / figures.length
  // Reduce the font size if a number is very long.
  const size = fittingSize(ctx, figures.map(({ n }) => n), column - 10, 36 * k, displayFont)
  figures.forEach(({ n, label }, index) => {
    const x = margin + column * (index + 0.5)
    drawStyledText(ctx, n, x, lineOf(y, 36 * k), { font: displayFont(size), colour: palette.light })
    const ink = { font: textFont(15 * k), colour: palette.accent }
    drawEllipsizedText(ctx, label, x, lineOf(y + 40 * k, 15 * k), column - 4, ink)
  })
}

async function drawPortrait(
  ctx: Context, { name, avatarUrl }: Pick<ProfileCard, 'name' | 'avatarUrl'>, x: number, y: number, radius: number,
) {
  const url = apiAssetUrl(avatarUrl)
  const picture = url && await loadImage(url).catch(() => null)
  if (!picture) {
    fillDisc(ctx, x, y, radius, '#F4E8D2')
    const size = 39 / 48 * radius
    ctx.save()
    ctx.textBaseline = 'middle'
    drawStyledText(ctx, initialOf(name), x, y + radius / 48, { font: textFont(size, 600), colour: '#46233F' })
    ctx.restore()
    return
  }
  ctx.save()
  ctx.beginPath()
  ctx.arc(x, y, radius, 0, 2 * Math.PI)
  ctx.clip()
  ctx.drawImage(picture, x - radius, y - radius, 2 * radius, 2 * radius)
  ctx.restore()
}

import type { GenreShare } from '@contract/records'
import { hexToRgba, roundedRectPath } from '@/components/share/engine/canvas'
import { drawBookCover, type ShareCoverBook } from '@/components/share/engine/covers'
import { textFont } from '@/components/share/engine/fonts'
import type { ShareFormat } from '@/components/share/engine/formats'
import { drawEllipsizedText } from '@/components/share/engine/text'
import type { ShareThemeId } from '@/components/share/engine/themes'
import { detailBlock, drawStackedCard, figuresBlock, left, width, type DetailRow, type Figure, type BlockContext, type ShareBlock } from './blocks'

export interface MonthShareModel {
  label: string
  title: string
  covers: ShareCoverBook[]
  figures: Figure[]
  genres: GenreShare[]
  genreText: string
  fastest: DetailRow | null
  /** Whether to show genres and the fastest book. */
  details: boolean
}

const titleSizes = { tall: 51, middle: 42, short: 34 }
const sizes = {
  tall: { cover: 78, smallCover: 69, figures: 36, fastest: 39 },
  middle: { cover: 69, smallCover: 54, figures: 30, fastest: 30 },
  short: { cover: 60, smallCover: 44, figures: 30, fastest: 30 },
}

export const drawMonthStatsCard = (
  model: MonthShareModel, format: ShareFormat, theme: ShareThemeId, scale: number,
) => drawStackedCard({ ...model, format, theme, scale }, titleSizes, sheet => {
  const { cover, smallCover, figures, fastest } = sizes[sheet.shape]
  return [
    ...model.covers.length ? [coverRow(sheet, model.covers.slice(0, 5), model.details ? smallCover : cover)] : [],
    figuresBlock(sheet, model.figures, figures),
    ...model.details && model.genres.length ? [genreBar(sheet, model)] : [],
    ...model.details && model.fastest ? [detailBlock(sheet, model.fastest, fastest)] : [],
  ]
})

/** Four or five covers fill the width. Fewer are placed close together. */
function coverRow({ ctx }: BlockContext, covers: readonly ShareCoverBook[], largest: number): ShareBlock {
  const { length } = covers
  const size = Math.min(largest, (width - (length - 1) * 8) / length)
  const step = length > 3 ? (width - size) / (length - 1) : size + 8
  return {
    h: 1.5 * size,
    draw: async top => {
      for (const [i, cover] of covers.entries()) {
        await drawBookCover(ctx, cover, left + i * step, top, size, { radius: 4 })
      }
    },
  }
}

function genreBar({ ctx, palette, keepFree }: BlockContext, { genres, genreText }: MonthShareModel): ShareBlock {
  const colours = [palette.accent, hexToRgba(palette.light, 0.6), hexToRgba(palette.accent, 0.4)]
  const total = genres.reduce((sum, { percent }) => sum + percent, 0)
  return {
    h: 36,
    draw: top => {
      keepFree(left, top, width, 12)
      ctx.save()
      roundedRectPath(ctx, left, top, width, 12, 6)
      ctx.clip()
      let x = left
      genres.forEach(({ percent }, i) => {
        const part = percent / total * (width - 3 * (genres.length - 1))
        ctx.fillStyle = colours[i] ?? palette.accent
        ctx.fillRect(x, top, part, 12)
        x += part + 3
      })
      ctx.restore()

      let size = 16
      const fits = () => {
        ctx.font = textFont(size)
        return ctx.measureText(genreText).width <= width
      }
      while (size > 13 && !fits()) size -= 0.5
      drawEllipsizedText(ctx, genreText, left, top + 33, width, { font: textFont(size), colour: palette.light })
    },
  }
}

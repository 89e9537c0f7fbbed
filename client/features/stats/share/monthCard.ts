import type { GenreShare } from '@contract/records'
import { hexToRgba, roundedRectPath, type Context } from '@/components/share/engine/canvas'
import { drawBookCover, type ShareCoverBook } from '@/components/share/engine/covers'
import { textFont } from '@/components/share/engine/fonts'
import type { ShareFormat } from '@/components/share/engine/formats'
import { drawEllipsizedText, measureTextWidth } from '@/components/share/engine/text'
import type { ShareThemeId } from '@/components/share/engine/themes'
import { detailBlock, drawStackedCard, figuresBlock, contentLeft, contentWidth, type DetailRow, type Figure, type BlockContext, type ShareBlock } from './blocks'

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
) => drawStackedCard({ ...model, format, theme, scale }, titleSizes, context => {
  const { cover, smallCover, figures, fastest } = sizes[context.shape]
  const blocks: ShareBlock[] = []
  if (model.covers.length) {
    blocks.push(coverRow(context, model.covers.slice(0, 5), model.details ? smallCover : cover))
  }
  blocks.push(figuresBlock(context, model.figures, figures))
  if (model.details && model.genres.length) blocks.push(genreBar(context, model))
  if (model.details && model.fastest) blocks.push(detailBlock(context, model.fastest, fastest))
  return blocks
})

/** Four or five covers fill the width. Fewer are placed close together. */
function coverRow({ ctx }: BlockContext, covers: readonly ShareCoverBook[], maxCoverWidth: number): ShareBlock {
  const count = covers.length
  const gap = 8
  const coverWidth = Math.min(maxCoverWidth, (contentWidth - (count - 1) * gap) / count)
  const step = count > 3 ? (contentWidth - coverWidth) / (count - 1) : coverWidth + gap
  return {
    height: 1.5 * coverWidth,
    draw: async top => {
      for (const [index, cover] of covers.entries()) {
        await drawBookCover(ctx, cover, contentLeft + index * step, top, coverWidth, { radius: 4 })
      }
    },
  }
}

function fittingGenreTextSize(ctx: Context, genreText: string): number {
  const [minSize, maxSize] = [13, 16]
  let size = maxSize
  while (size > minSize && measureTextWidth(ctx, genreText, textFont(size)) > contentWidth) size -= 0.5
  return size
}

function genreBar({ ctx, palette, keepFree }: BlockContext, { genres, genreText }: MonthShareModel): ShareBlock {
  const colours = [palette.accent, hexToRgba(palette.light, 0.6), hexToRgba(palette.accent, 0.4)]
  const totalPercent = genres.reduce((sum, { percent }) => sum + percent, 0)
  const gap = 3
  const coloredWidth = contentWidth - gap * (genres.length - 1)
  return {
    height: 36,
    draw: top => {
      keepFree(contentLeft, top, contentWidth, 12)
      ctx.save()
      roundedRectPath(ctx, contentLeft, top, contentWidth, 12, 6)
      ctx.clip()
      let x = contentLeft
      genres.forEach(({ percent }, index) => {
        const genreWidth = percent / totalPercent * coloredWidth
        ctx.fillStyle = colours[index] ?? palette.accent
        ctx.fillRect(x, top, genreWidth, 12)
        x += genreWidth + gap
      })
      ctx.restore()

      const font = textFont(fittingGenreTextSize(ctx, genreText))
      drawEllipsizedText(ctx, genreText, contentLeft, top + 33, contentWidth, { font, colour: palette.light })
    },
  }
}

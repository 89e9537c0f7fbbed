/*
 * Draws the share picture of a month as a stack of covers, figures, a bar with genres and the
 * fastest book. The texts in the model are already formatted, so this code only decides which
 * blocks appear and how large they are. Blocks without content are left out, so they take up no
 * height or gap. With details, the covers get a smaller maximum width, which makes room for the
 * extra blocks.
 */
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
  /**
   * If this is null, the row is left out, even with details.
   */
  fastest: DetailRow | null
  /** Whether to show genres and the fastest book. */
  details: boolean
}

const titleSizes = { tall: 51, middle: 42, short: 34 }
const sizes = {
  tall: { coverWidth: 78, coverWidthWithDetails: 69, figureSize: 36, fastestCoverWidth: 39 },
  middle: { coverWidth: 69, coverWidthWithDetails: 54, figureSize: 30, fastestCoverWidth: 30 },
  short: { coverWidth: 60, coverWidthWithDetails: 44, figureSize: 30, fastestCoverWidth: 30 },
}

export const drawMonthStatsCard = (
  model: MonthShareModel, format: ShareFormat, theme: ShareThemeId, scale: number,
) => drawStackedCard({ ...model, format, theme, scale }, titleSizes, context => {
  const { coverWidth, coverWidthWithDetails, figureSize, fastestCoverWidth } = sizes[context.shape]
  const showDetails = model.details
  const maxCoverWidth = showDetails ? coverWidthWithDetails : coverWidth
  const maxCovers = 5
  const blocks: ShareBlock[] = []
  // Only the first five books get a cover, so the order of `covers` decides which ones are seen.
  if (model.covers.length) blocks.push(coverRow(context, model.covers.slice(0, maxCovers), maxCoverWidth))
  blocks.push(figuresBlock(context, model.figures, figureSize))
  if (showDetails && model.genres.length) blocks.push(genreBar(context, model))
  if (showDetails && model.fastest) blocks.push(detailBlock(context, model.fastest, fastestCoverWidth))
  return blocks
})

/** Four or five covers fill the width. Fewer are placed close together. */
function coverRow({ ctx }: BlockContext, covers: readonly ShareCoverBook[], maxCoverWidth: number): ShareBlock {
  const count = covers.length
  const gap = 8
  // Five covers have at most (312 - 32) / 5 = 56 units each, so a maximum of 78 becomes 56, while
  // a maximum of 44 is kept.
  const coverWidth = Math.min(maxCoverWidth, (contentWidth - (count - 1) * gap) / count)
  const fillsWidth = count > 3
  // Five covers of 44 start 67 units apart, so the last one ends exactly at the right edge. Three
  // covers of 78 start 86 apart and leave the rest of the row empty. The division is only reached
  // with four covers or more, so never with a single one.
  const distance = fillsWidth ? (contentWidth - coverWidth) / (count - 1) : coverWidth + gap
  return {
    height: 1.5 * coverWidth,
    draw: async top => {
      for (const [index, cover] of covers.entries()) {
        await drawBookCover(ctx, cover, contentLeft + index * distance, top, coverWidth, { radius: 4 })
      }
    },
  }
}

/**
 * Tries sizes from 16 down to 13 in steps of 0.5. The text can still be too wide at 13, which is
 * why the caller draws it with an ellipsis if needed.
 */
function fittingGenreTextSize(ctx: Context, genreText: string): number {
  const [minSize, maxSize] = [13, 16]
  let size = maxSize
  while (size > minSize && measureTextWidth(ctx, genreText, textFont(size)) > contentWidth) size -= 0.5
  return size
}

function genreBar({ ctx, palette, keepFree }: BlockContext, { genres, genreText }: MonthShareModel): ShareBlock {
  const colours = [palette.accent, hexToRgba(palette.light, 0.6), hexToRgba(palette.accent, 0.4)]
  // Widths are relative to this sum, so the bar is filled even if the percentages don't add up to
  // 100. Shares of 40, 30 and 10 get 153, 114.75 and 38.25 of the 306 units between the two gaps.
  const totalPercent = genres.reduce((sum, { percent }) => sum + percent, 0)
  const [barHeight, gap, textOffset] = [12, 3, 33]
  const widthWithoutGaps = contentWidth - gap * (genres.length - 1)
  return {
    height: 36,
    draw: top => {
      keepFree(contentLeft, top, contentWidth, barHeight)
      // The clip rounds the outer ends of the bar, while the genres themselves are plain
      // rectangles.
      ctx.save()
      roundedRectPath(ctx, contentLeft, top, contentWidth, barHeight, barHeight / 2)
      ctx.clip()
      let x = contentLeft
      genres.forEach(({ percent }, index) => {
        const genreWidth = percent / totalPercent * widthWithoutGaps
        ctx.fillStyle = colours[index] ?? palette.accent
        ctx.fillRect(x, top, genreWidth, barHeight)
        x += genreWidth + gap
      })
      // Removes the clip. Otherwise the text, which lies below the bar, would be cut away.
      ctx.restore()

      const font = textFont(fittingGenreTextSize(ctx, genreText))
      drawEllipsizedText(ctx, genreText, contentLeft, top + textOffset, contentWidth, { font, colour: palette.light })
    },
  }
}

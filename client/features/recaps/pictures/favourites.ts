import { textFont } from '@/components/share/engine/fonts'
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import { drawStyledText } from '@/components/share/engine/text'
import type { RecapSlide } from '@/utils/recaps/yearReview'
import { drawRanking } from './ranking'

export function drawFavourites(card: CardDrawContext, { kicker, books }: RecapSlide<'top5'>) {
  drawStyledText(card.ctx, kicker, 24, 112, { font: textFont(14, 600), colour: card.palette.accent })
  return drawRanking(card, books, {
    cover: 132, title: 352, rows: { top: 380, step: 64, cover: 38, number: 42, title: 34 },
  })
}

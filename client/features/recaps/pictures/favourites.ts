import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import type { RecapSlide } from '@/utils/recaps/yearReview'
import { drawKicker } from './layout'
import { drawRanking } from './ranking'

export function drawFavourites(card: CardDrawContext, { kicker, books }: RecapSlide<'top5'>) {
  drawKicker(card.ctx, kicker, card.palette.accent)
  return drawRanking(card, books, {
    cover: 132, title: 352, rows: { top: 380, step: 64, cover: 38, number: 42, title: 34 },
  })
}

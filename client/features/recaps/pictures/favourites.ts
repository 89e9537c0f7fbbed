/*
 * Draws the slide of favourite books: its kicker, then the ranking, with measures chosen to fit
 * below the kicker. The returned promise ends when all covers are drawn.
 */
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import type { RecapSlide } from '@/utils/recaps/yearReview'
import { drawKicker } from './layout'
import { drawRanking } from './ranking'

export function drawFavourites(card: CardDrawContext, { kicker, books }: RecapSlide<'top5'>) {
  drawKicker(card.ctx, kicker, card.palette.accent)
  return drawRanking(card, books, {
    coverTop: 132, titleBaseline: 352,
    rows: { top: 380, height: 64, coverWidth: 38, placeCentre: 34, placeOffset: 42, titleOffset: 34 },
  })
}

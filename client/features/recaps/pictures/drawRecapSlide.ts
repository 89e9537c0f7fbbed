/*
 * Draws any slide of the yearly recap by passing it to the function for its `key`. It scales the
 * context first, because those functions give positions in design units.
 */
import type { CardDrawContext } from '@/components/share/engine/renderShareCard'
import type { RecapSlideView } from '@/utils/recaps/yearReview'
import { drawBadges } from './badges'
import { drawGenres, drawIntro, drawMonths } from './chapters'
import { drawFavourites } from './favourites'
import { drawRecords } from './records'
import { drawTotals } from './totals'

export async function drawRecapSlide(card: CardDrawContext, slide: RecapSlideView): Promise<void> {
  const pixelsPerUnit = card.u(1)
  card.ctx.scale(pixelsPerUnit, pixelsPerUnit)
  // Returning the results makes the caller wait for slides that load images, while the others
  // finish at once.
  switch (slide.key) {
    case 'intro': return drawIntro(card, slide)
    case 'totals': return drawTotals(card, slide)
    case 'genres': return drawGenres(card, slide)
    case 'months': return drawMonths(card, slide)
    case 'records': return drawRecords(card, slide)
    case 'badges': return drawBadges(card, slide)
    case 'top5': return drawFavourites(card, slide)
  }
}

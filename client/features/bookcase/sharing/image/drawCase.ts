/*
 * Draws one case into its place in the image: the picture of the skin, then the empty slots, the
 * books and the texts of the plates. Slots and plates are stored in percent of the case and
 * converted to pixels, while line widths, corners and shadows grow with the width of the case.
 * Covers are loaded first, so the drawing itself runs without a pause. A book without a loaded
 * cover gets a generated one.
 */
import { bookcaseSkins, type Box, type SkinId } from '@contract/bookcases'
import type { ShelfDisplay } from '@contract/keys'
import type { Colour } from '@contract/records'
import { fillWithShadow, hexToRgba, roundedRectPath, type Context } from '@/components/share/engine/canvas'
import { loadCoverImage } from '@/components/share/engine/covers'
import { displayFont } from '@/components/share/engine/fonts'
import type { CasePage, PlacedBook } from '@/utils/bookcase/bookcaseCases'
import { caseAspectRatio, plateInk, referenceCaseWidth, usableSlots } from '@/utils/bookcase/bookcaseGeometry'
import { coverArtSpec } from '@/utils/covers/coverArt'
import { drawCoverArt, drawCoverGloss } from '@/utils/covers/drawCoverArt'
import type { CaseBounds } from './cardLayout'

export interface CaseLook {
  skin: SkinId
  decor: boolean
  display: ShelfDisplay
  /** Whether pictures of covers are used. Otherwise, all covers are generated. */
  realCovers: boolean
}

/** Common data of all cases in the image. */
export interface CaseAppearance extends CaseLook {
  picture: HTMLImageElement
  /** Colour of the wall behind each slot, or null if it can't be read. */
  wallColours: Colour[] | null
}

/** Draws a case as on the screen, with its light and shade. */
export async function drawCase(
  ctx: Context, bounds: CaseBounds, page: CasePage, plates: (string | null)[], appearance: CaseAppearance,
) {
  const { skin, decor, picture, wallColours } = appearance
  // Keeps the order of the books, so `covers[index]` below belongs to the book at the same index.
  const covers = await Promise.all(page.books.map(placed => loadCover(placed, appearance)))
  const { slots, plates: plateBoxes } = bookcaseSkins[skin]
  const scale = bounds.width / referenceCaseWidth
  const toPixels = (percent: Box) => percentToPixels(percent, bounds)

  ctx.save()
  drawPictureAndClip(ctx, picture, bounds)
  const takenSlots = new Set(page.books.map(({ slot }) => slot))
  const emptySlots = usableSlots(bookcaseSkins[skin], decor).filter(slot => !takenSlots.has(slot))
  for (const slot of emptySlots) {
    // Without a wall colour the slot isn't painted over, and the picture shows through unchanged.
    const [box, wall] = [slots[slot], wallColours?.[slot]]
    if (box && wall) drawEmptySlot(ctx, toPixels(slightlyEnlarged(box)), wall, scale)
  }
  page.books.forEach((placed, index) => {
    const box = slots[placed.slot]
    if (box) drawBook(ctx, toPixels(box), placed, covers[index] ?? null, appearance, scale)
  })
  drawPlateTexts(ctx, plateBoxes.map(toPixels), plates, scale)
  // Ends the clipping to this case. Otherwise, the next case would be clipped to this outline too
  // and disappear.
  ctx.restore()
}

/**
 * x and w are percentages of the width of the case, y and h of its height. In a case 700 pixels
 * wide that starts at x = 100, an x of 10 becomes 100 + 10 * 7 = 170.
 */
function percentToPixels({ x, y, w, h }: Box, bounds: CaseBounds): Box {
  const onePercent = { x: bounds.width / 100, y: bounds.width * caseAspectRatio / 100 }
  return { x: bounds.x + x * onePercent.x, y: bounds.y + y * onePercent.y, w: w * onePercent.x, h: h * onePercent.y }
}

/** Draws the empty case, and clips everything that is drawn afterwards to the outline of the case. */
function drawPictureAndClip(ctx: Context, picture: HTMLImageElement, { x, y, width }: CaseBounds) {
  const height = width * caseAspectRatio
  roundedRectPath(ctx, x, y, width, height, 0.059 * width)
  // The clip outlasts this function, so the caller has to save the context before and restore it
  // afterwards.
  ctx.clip()
  ctx.drawImage(picture, x, y, width, height)
}

const loadCover = ({ book }: PlacedBook, { realCovers }: CaseLook) =>
  realCovers && book.book.coverUrl ? loadCoverImage(book.book.coverUrl) : null

/**
 * Grows the box by the same amount on opposite sides, so it stays centred: x = 10 and w = 20
 * become 9.5 and 21.
 */
const slightlyEnlarged = ({ x, y, w, h }: Box): Box => ({ x: x - 0.5, y: y - 0.3, w: w + 1, h: h + 0.6 })

function drawPlateTexts(ctx: Context, plateBoxes: Box[], texts: (string | null)[], scale: number) {
  ctx.fillStyle = plateInk
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  ctx.font = displayFont(Math.round(9 * scale), '700')
  plateBoxes.forEach(({ x, y, w, h }, shelf) => {
    const text = texts[shelf]
    // Texts may be 15% wider than their box before they are squeezed.
    const maxWidth = 1.15 * w
    if (text) ctx.fillText(text, x + w / 2, y + h / 2, maxWidth)
  })
}

/** Draws an empty slot: the wall with the outline of a book. */
function drawEmptySlot(ctx: Context, { x, y, w, h }: Box, wall: Colour, scale: number) {
  roundedRectPath(ctx, x, y, w, h, 3 * scale)
  ctx.fillStyle = hexToRgba(wall, 0.86)
  ctx.fill()
  // The shadow at the top fades out over the first 40% of the height. Below that, the last colour
  // continues, which is fully transparent.
  const shade = ctx.createLinearGradient(0, y, 0, y + 0.4 * h)
  shade.addColorStop(0, 'rgb(0 0 0 / 18%)')
  shade.addColorStop(1, 'rgb(0 0 0 / 0%)')
  ctx.fillStyle = shade
  ctx.fill()

  const inset = 3.5 * scale
  roundedRectPath(ctx, x + inset, y + inset, w - 2 * inset, h - 2 * inset, 2 * scale)
  // Limits the dashes to this outline, since the dash pattern would otherwise apply to later
  // strokes.
  ctx.save()
  ctx.setLineDash([2.5 * scale, 2 * scale])
  ctx.strokeStyle = 'rgb(255 245 225 / 28%)'
  ctx.lineWidth = scale
  ctx.stroke()
  ctx.restore()
}

function drawBook(
  ctx: Context, { x, y, w, h }: Box, { book }: PlacedBook, cover: HTMLImageElement | null,
  { skin, display }: CaseLook, scale: number,
) {
  roundedRectPath(ctx, x, y, w, h, 3 * scale)
  // The shadow has to be drawn before clipping to the cover, or the clip would cut it off. The
  // black area is then covered by the book.
  fillWithShadow(ctx, '#000', { colour: '#00000073', blur: 4 * scale, offsetY: scale })
  ctx.save()
  ctx.clip()
  if (cover) {
    drawCroppedImage(ctx, cover, { x, y, w, h })
    if (display === 'spines') drawCoverGloss(ctx, x, y, w, h)
  } else {
    const { title, authors } = book.book
    drawCoverArt(ctx, coverArtSpec(title, authors[0]?.name, book.coverColor, skin), x, y, w, h)
  }
  ctx.restore()
}

/** Fills the box with the centre of an image. */
function drawCroppedImage(ctx: Context, image: HTMLImageElement, { x, y, w, h }: Box) {
  // The larger factor fills the box in both directions. For a box of 100 x 150 and an image of 200
  // x 400, it is 0.5, giving 100 x 200. The image then starts 25 above the box, and the clip set
  // in `drawBook` removes the excess at the top and bottom.
  const imageScale = Math.max(w / image.naturalWidth, h / image.naturalHeight)
  const [width, height] = [imageScale * image.naturalWidth, imageScale * image.naturalHeight]
  ctx.drawImage(image, x + (w - width) / 2, y + (h - height) / 2, width, height)
}

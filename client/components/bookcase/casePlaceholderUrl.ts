/*
 * Draws a bookcase as an SVG string from the slot and plate boxes of its skin. Later shapes cover
 * earlier ones, so the order is room, frame, shelf walls, shade and name plates. Coordinates refer
 * to a view of 100 by 100.
 */
import { bookcaseSkins, skinPlaceholderColors, type Box, type SkinId } from '@contract/bookcases'
import type { Colour } from '@contract/records'
import { svgUrl } from '@/utils/browser/svgUrl'

const slotsPerShelf = 5

/** Colour of the bookcase's frame for each skin. The back wall has the skin's placeholder colour. */
const frameColours: Record<SkinId, Colour> = {
  basis: '#C27F3E', roman: '#C56F70', dark: '#4A1E1A', romantasy: '#5A3761', fantasy: '#3F3648',
  ya: '#5E3A5F', cozy: '#A87139', thriller: '#332422', horror: '#4A141D', scifi: '#283851',
}

/** URL of a simple drawing of the bookcase, shown if its picture can't be loaded. */
export function casePlaceholderUrl(skin: SkinId): string {
  const { slots, plates } = bookcaseSkins[skin]
  const wallColour = skinPlaceholderColors[skin]
  const shelfWalls = plates.map((_, shelf) => {
    // Plate 2 belongs to the shelf that starts at slot 10. Without that slot, the wall spans y -5
    // to 0, outside the view.
    const firstSlot = slots[shelf * slotsPerShelf] ?? { y: 0, h: 0 }
    return rectangle({ x: 12.5, y: firstSlot.y - 5, w: 78, h: firstSlot.h + 5 })
  }).join('')
  const namePlates = plates.map(rectangle).join('')

  const room = `<path d="M0 0h100v100H0z" fill="${wallColour}"/><path d="M0 0h100v100H0z" opacity=".45"/>`
  const frame = `<path d="M6 14h91v4h-3v82H9V18H6z" fill="${frameColours[skin]}"/>`
    + '<path d="M6 14h91v1H6z" fill="#fff" opacity=".2"/>'
  // The gradient spans the bounding box of each path, so each shelf is darkest at its own top.
  const shelves = `<g fill="${wallColour}">${shelfWalls}</g><g fill="url(#shade)">${shelfWalls}</g>`
    + `<g fill="#EFD9B0">${namePlates}</g>`
  return svgUrl(`<svg ${sizeAttributes}>${shadeGradient}${room}${frame}${shelves}</svg>`)
}

/**
 * Without "none", the square view would keep its proportions instead of filling 700 by 1130.
 */
const sizeAttributes = 'xmlns="http://www.w3.org/2000/svg" width="700" height="1130" viewBox="0 0 100 100" preserveAspectRatio="none"'
const shadeGradient = '<linearGradient id="shade" x2="0" y2="1"><stop stop-opacity=".5"/>'
  + '<stop offset=".5" stop-opacity="0"/></linearGradient>'

const rectangle = ({ x, y, w, h }: Box) => `<path d="M${x} ${y}h${w}v${h}h-${w}z"/>`

/*
 * Builds one string of SVG shapes for each listed icon as the module loads. Small helpers turn
 * path data or circle measures plus a colour into an element, and the map joins these elements
 * with `+`, so their order in the string is also the order of painting. The strings have no `svg`
 * element around them: whoever inserts one supplies it, with coordinates that run from 0 to 24 on
 * both axes.
 */
import type { IconName } from '@/components/shell/iconPaths'

// Coloured areas behind the lines of the icons, so that badges look like enamel between gold wires.

const ruby = '#A8324A'
/**
 * The second tone next to ruby in `book`, `flag` and `crown`, where it covers the right half.
 */
const garnet = '#7F2440'
const amber = '#C4692B'
const honey = '#DE9A3C'
const moss = '#4F7A4B'
const fern = '#6E9A58'
const teal = '#24706F'
const lagoon = '#3C9490'
const night = '#3B559C'
const sky = '#6C8BCB'
const violet = '#76489A'

/**
 * Sets no stroke, so the shape takes the stroke that it inherits from the element around it. The
 * arguments go into the attributes unescaped and can't contain a double quote.
 */
const cell = (path: string, colour: string) => `<path d="${path}" fill="${colour}"/>`
const disc = (x: number, y: number, r: number, colour: string) => `<circle cx="${x}" cy="${y}" r="${r}" fill="${colour}"/>`

/** Background for icons without closed shapes. */
const plate = (path: string, colour: string) => `<path d="${path}" fill="${colour}" stroke="currentColor"/>`

/**
 * The map is partial, so a lookup can give undefined. Within an entry, later shapes cover earlier
 * ones, and swapping them would hide the detail. In `timer`, the lagoon path starts at the centre
 * of the teal disc (12, 13.4), goes up by the radius 7.2 to 6.2, and follows the edge round the
 * right side to 20.6, so only the left half stays teal.
 */
export const enamel: Partial<Record<IconName, string>> = {
  book: cell('M12 6.8C10 5.3 7 4.8 3.8 5.2v12.9c3.2-.4 6.2.1 8.2 1.6z', ruby)
    + cell('M12 6.8c2-1.5 5-2 8.2-1.6v12.9c-3.2-.4-6.2.1-8.2 1.6z', garnet),
  flame: cell('M12.2 3.4c.3 3.6 5.4 5.4 5.4 10.7a5.6 5.6 0 0 1-11.2 0c0-2.3 1.1-3.8 2.1-4.9.3 1.6 1 2.4 1.9 2.7-.4-3 .2-6.2 1.8-8.5z', ruby)
    + cell('M12.6 11.4c.2 1.7 2.5 2.2 2.5 4.6a3.1 3.1 0 0 1-6.2 0c0-1 .4-1.8 1-2.4 1.3.3 2.4-.6 2.7-2.2z', honey),
  timer: disc(12, 13.4, 7.2, teal) + cell('M12 13.4V6.2a7.2 7.2 0 0 1 0 14.4z', lagoon),
  grid: cell('M4.5 4.5h6v6h-6z', ruby) + cell('M13.5 4.5h6v6h-6z', honey)
    + cell('M4.5 13.5h6v6h-6z', lagoon) + cell('M13.5 13.5h6v6h-6z', violet),
  pencil: cell('m4.2 19.8 1-4.4L16.4 4.2l3.4 3.4L8.6 18.8z', amber) + cell('m13.9 6.7 2.5-2.5 3.4 3.4-2.5 2.5z', ruby),
  file: cell('M6 3.8h8l4 4v12.4H6z', night) + cell('M14 3.8v4h4z', sky),
  moon: cell('M19.6 14.4A8.2 8.2 0 0 1 9.6 4.4a8.2 8.2 0 1 0 10 10z', night)
    + cell('M9.6 4.4a8.2 8.2 0 0 0-1 14.9 9.6 9.6 0 0 1 1-14.9z', sky),
  bell: cell('M6.5 16.5V11a5.5 5.5 0 0 1 11 0v5.5l1.7 1.7H4.8z', amber)
    + cell('M12 5.5a5.5 5.5 0 0 1 5.5 5.5v5.5l1.7 1.7H12z', honey),
  sound: cell('M4 9.4v5.2h3.4l4.6 3.8V5.6L7.4 9.4z', teal) + cell('M7.4 9.4 12 5.6v12.8l-4.6-3.8z', lagoon),
  refresh: disc(12, 12, 7.6, violet),
  flag: cell('M5.6 4.4c2.4-1.2 4.4-.8 6.4.2s4 1.4 6.4.2v9.4c-2.4 1.2-4.4.8-6.4-.2s-4-1.4-6.4-.2z', ruby)
    + cell('M12 4.6c2 1 4 1.4 6.4.2v9.4c-2.4 1.2-4.4.8-6.4-.2z', garnet),
  trophy: cell('M7.4 4.2h9.2v5.6a4.6 4.6 0 0 1-9.2 0z', amber) + cell('M12 4.2h4.6v5.6a4.6 4.6 0 0 1-4.6 4.6z', honey),
  buddy: disc(9, 8.2, 3.3, ruby) + cell('M2.8 19.8c0-3.4 2.7-5.6 6.2-5.6s6.2 2.2 6.2 5.6z', ruby)
    + cell('M15.6 5.1a3.3 3.3 0 0 1 0 6.2z', sky) + cell('M17.6 14.6c2.2.8 3.6 2.7 3.6 5.2h-3.6z', sky),
  scan: cell('M5.5 4h13A1.5 1.5 0 0 1 20 5.5v13a1.5 1.5 0 0 1-1.5 1.5h-13A1.5 1.5 0 0 1 4 18.5v-13A1.5 1.5 0 0 1 5.5 4z', teal),
  crown: cell('M3.8 7.2 7.9 11 12 4.8l4.1 6.2 4.1-3.8-1.7 9.4h-13z', ruby) + cell('M12 4.8l4.1 6.2 4.1-3.8-1.7 9.4H12z', garnet),
  bolt: cell('M13.4 3.5 5.6 13.6h5.6l-.6 6.9 7.8-10.1h-5.6z', amber),
  calendar: cell('M4.2 6h15.6v13.8H4.2z', night) + cell('M4.2 6h15.6v4.4H4.2z', ruby),
  leaf: cell('M5.6 18.4C2.4 10.8 8.4 4.6 19.8 4.2z', fern) + cell('M5.6 18.4C13.2 21.6 20.2 15.6 19.8 4.2z', moss),
  sword: cell('M12 2.8 14.2 6v9.4H9.8V6z', sky) + cell('M12 2.8 14.2 6v9.4H12z', night),
  star: cell('m12 4 2.5 5.2 5.7.8-4.1 4 1 5.7-5.1-2.7-5.1 2.7 1-5.7-4.1-4 5.7-.8z', amber),
  check: plate('M12 2.2a9.8 9.8 0 1 1 0 19.6 9.8 9.8 0 0 1 0-19.6z', moss),
  list: plate('M3 2.6h18a1.4 1.4 0 0 1 1.4 1.4v16a1.4 1.4 0 0 1-1.4 1.4H3A1.4 1.4 0 0 1 1.6 20V4A1.4 1.4 0 0 1 3 2.6z', night),
  drop: cell('M12 3.8c4 4.8 5.8 7.6 5.8 10.3a5.8 5.8 0 0 1-11.6 0c0-2.7 1.8-5.5 5.8-10.3z', ruby)
    + cell('M6.9 11.2h10.2c.5 1 .7 2 .7 2.9a5.8 5.8 0 0 1-11.6 0c0-1 .2-1.9.7-2.9z', honey)
    + cell('M6.4 15.4h11.2a5.8 5.8 0 0 1-11.2 0z', lagoon),
}

/*
 * Builds a landscape as SVG text and has `svgUrl` turn it into a URL. The shapes are the same in
 * each season, and only the colours come from the table. Later elements cover earlier ones, so the
 * order has to stay sky, hills with houses, then ground.
 */
import type { Season } from '@contract/keys'
import type { Colour } from '@contract/records'
import { svgUrl } from '@/utils/browser/svgUrl'

/** Colours of the sky from top to horizon, of the hills, and of the ground from far to near. */
const seasonColours: Record<Season, { sky: [Colour, Colour, Colour], hills: Colour, ground: [Colour, Colour] }> = {
  winter: { sky: ['#0B0323', '#4D2B58', '#D8777A'], hills: '#241548', ground: ['#8C83B4', '#A5A8D9'] },
  spring: { sky: ['#263F73', '#6A6AA4', '#DDA3A6'], hills: '#4F4B70', ground: ['#6E7346', '#4D5A35'] },
  summer: { sky: ['#0D2442', '#2F4C64', '#E3A765'], hills: '#2C3A3A', ground: ['#4F5A2C', '#33391A'] },
  autumn: { sky: ['#1C0D2D', '#7D3A54', '#F69950'], hills: '#54242E', ground: ['#8E5328', '#5A2F15'] },
}

/**
 * Each entry holds x, y and size, where y is the lower edge of the roof. The third house reaches
 * from 920 - 80 * 1.5 = 800 down to 920 + 140 * 1.5 = 1130, so the ground, drawn later, hides its
 * foot. The walls have no fill of their own and take the colour of the hills.
 */
const houses = [[330, 930, 1], [530, 900, 1.2], [860, 920, 1.5], [1140, 915, 1.1], [1400, 915, 1.3]]
  .map(([x, y, size]) => `<g transform="translate(${x} ${y})scale(${size})">
    <path d="M-70 0 0-80 70 0H55V140H-55V0z"/><path fill="#FFD27A" d="M-30 15h22v30h-22zM8 15h22v30H8z"/></g>`)
  .join('')

function verticalGradient(id: string, colours: [offset: number, colour: Colour][]): string {
  const stops = colours.map(([offset, colour]) =>
    `<stop offset="${offset}" stop-color="${colour}"/>`)
  // Without `x2="0" y2="1"` the gradient would run from left to right.
  return `<linearGradient id="${id}" x2="0" y2="1">${stops.join('')}</linearGradient>`
}

/** URL of a simple landscape, shown if the picture of the season can't be loaded. */
export function seasonPlaceholderUrl(season: Season): string {
  const { sky: [skyTop, skyMiddle, horizon], hills, ground: [farGround, nearGround] } = seasonColours[season]
  // The last colour starts at 0.38 * 2256, or about 857, near the hill line, and continues
  // unchanged below it.
  const skyGradient = verticalGradient('sky', [[0, skyTop], [0.22, skyMiddle], [0.38, horizon]])
  const groundGradient = verticalGradient('ground', [[0, farGround], [1, nearGround]])
  const skyArea = '<path fill="url(#sky)" d="M0 0h1800v2256H0z"/>'
  // The opacity belongs to this path only, so the houses in the same group stay solid.
  const hillLine = '<path opacity=".6" d="M0 860Q250 760 480 830T900 790 1330 820 1800 800V1200H0z"/>'
  const groundArea = '<path fill="url(#ground)" d="M0 1060Q500 950 1000 1030T1800 1000V2256H0z"/>'
  return svgUrl(`<svg xmlns="http://www.w3.org/2000/svg" width="1800" height="2256">
    ${skyGradient}${groundGradient}${skyArea}<g fill="${hills}">${hillLine}${houses}</g>${groundArea}</svg>`)
}

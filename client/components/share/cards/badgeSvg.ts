import type { Season } from '@contract/keys'
import { ringRadius } from '@/components/badge/badgeShapes'
import { iconPaths, type IconName } from '@/components/shell/iconPaths'
import { stampSvg } from '@/utils/stamps/stampSvg'

export interface BadgePicture {
  icon: string
  /** Number of levels. */
  levels: number
  /** Highest level that was reached, from 1. */
  level: number
  season?: Season | null
}

export interface BadgeSvgOptions {
  /** Draws the ring of the highest level in gold. */
  gold?: boolean
  /** Whether rings of levels that aren't reached yet are drawn. */
  unreached?: boolean
}

export const badgeDiscColor = '#F4E8D2'

const colours = { disc: '#46233F', unreached: '#E3D2DD', gold: '#D9A957', icon: '#EBCB9C' }

/** Complete SVG of an earned badge, for drawing it on a canvas. */
export function badgeSvg(badge: BadgePicture, size: number, options: BadgeSvgOptions = {}): string {
  if (badge.season) return stampSvg(badge.season, { size })
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="-6 -6 92 92">`
    + `<circle cx="40" cy="40" r="21" fill="${colours.disc}"/>${ringsSvg(badge, options)}`
    + `<g transform="translate(29 29) scale(.9167)" fill="none" stroke="${colours.icon}" stroke-width="1.7" `
    + `stroke-linecap="round" stroke-linejoin="round">${iconPaths[isIcon(badge.icon) ? badge.icon : 'trophy']}</g></svg>`
}

const isIcon = (name: string): name is IconName => Object.hasOwn(iconPaths, name)

function ringsSvg({ levels: levelCount, level: reachedLevel }: BadgePicture, options: BadgeSvgOptions): string {
  const { gold: hasGoldRing = false, unreached: showsAllLevels = true } = options
  const ringCount = showsAllLevels ? levelCount : Math.min(reachedLevel, levelCount)
  return Array.from({ length: ringCount }, (_, index) => {
    const level = index + 1
    const isGold = hasGoldRing && level === reachedLevel
    const levelColour = level <= reachedLevel ? colours.disc : colours.unreached
    const colour = isGold ? colours.gold : levelColour
    // Avoid long decimals such as 36.39999999999999.
    const radius = Number(ringRadius(index).toFixed(1))
    return `<circle cx="40" cy="40" r="${radius}" fill="none" stroke="${colour}" stroke-width="${isGold ? 2 : 1.4}"/>`
  }).join('')
}

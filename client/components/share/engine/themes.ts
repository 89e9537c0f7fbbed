/*
 * Holds the colours of each share theme and derives two other forms from them: a palette with four
 * named colours, and a CSS background that resembles a lit sky. The themes are the app's skins, so
 * the same list provides the theme ids and the check of unknown values.
 */
import { skins, type Skin } from '@contract/keys'
import type { Colour } from '@contract/records'
import { hexToRgba } from './canvas'

export interface ShareThemeColors {
  /** Background colours from top to bottom. */
  from: Colour
  mid: Colour
  to: Colour
  /** Colour of glows, sparkles, labels and stars. */
  accent: Colour
  /** Colour of titles and main figures. */
  light: Colour
}

/** Colours for the stamp card and the cards about reading with friends. */
export type SharePalette = Record<'top' | 'middle' | 'bottom' | 'accent', Colour>

export { skins as shareThemeIds }
export type ShareThemeId = Skin

/**
 * The record type demands an entry for each skin, so lookups by a `ShareThemeId` need no fallback.
 */
export const shareThemes: Record<ShareThemeId, ShareThemeColors> = {
  basis: { from: '#2A1228', mid: '#46233F', to: '#7C3D6C', accent: '#EBCB9C', light: '#F7E6C8' },
  roman: { from: '#3A0B18', mid: '#7C1D36', to: '#A83250', accent: '#F6C7BE', light: '#FFF1EE' },
  dark: { from: '#0B0507', mid: '#160B0E', to: '#4A1C26', accent: '#E2838F', light: '#F2B8BE' },
  romantasy: { from: '#2B0C2A', mid: '#5C1F5A', to: '#8A2F7A', accent: '#F3C4E8', light: '#FBEAF6' },
  fantasy: { from: '#070D18', mid: '#0F1B2D', to: '#223A5E', accent: '#E3BE6A', light: '#F0D595' },
  ya: { from: '#2A1460', mid: '#6B3FC4', to: '#A82368', accent: '#FFD6EC', light: '#FBF7FF' },
  cozy: { from: '#1E2A16', mid: '#4F6B3A', to: '#8A4A1F', accent: '#F2D9A6', light: '#F6F1E4' },
  thriller: { from: '#0A0B0C', mid: '#121416', to: '#2C2A1A', accent: '#E8C547', light: '#F4EFD8' },
  horror: { from: '#050405', mid: '#0C0B0D', to: '#3A1410', accent: '#E0533D', light: '#F6E2DC' },
  scifi: { from: '#050814', mid: '#0A0F1F', to: '#123A48', accent: '#4FE0D0', light: '#DDFBF7' },
}

/** Text colour for images whose palette has none. */
export const creamText = '#F7E6C8'

/**
 * The cast widens the list, since `includes` would otherwise reject an argument of unknown type.
 * Missing settings can be passed directly: undefined gives false.
 */
export const isShareTheme = (value: unknown): value is ShareThemeId => (skins as readonly unknown[]).includes(value)

export function shareThemePalette(theme: ShareThemeId): SharePalette {
  const { from, mid, to, accent } = shareThemes[theme]
  return { top: from, middle: mid, bottom: to, accent }
}

/**
 * Computed when the module loads, so it must stay below `shareThemes`.
 */
export const defaultSharePalette = shareThemePalette('basis')

export function themeCssBackground(theme: ShareThemeId): string {
  const { from, mid, to, accent } = shareThemes[theme]
  // Fades from the accent to the same accent with zero opacity, so that only the strength changes
  // and not the hue.
  const glow = (position: string, alpha: number, radiusPercent: number) =>
    `radial-gradient(circle at ${position}, ${hexToRgba(accent, alpha)}, ${hexToRgba(accent, 0)} ${radiusPercent}%)`
  const sky = `linear-gradient(165deg, ${from} 0%, ${mid} 52%, ${to} 100%)`
  // CSS paints the first background on top. The sky is opaque and must come last, or it would hide
  // both glows.
  return [glow('85% 8%', 0.28, 42), glow('10% 92%', 0.16, 38), sky].join(', ')
}

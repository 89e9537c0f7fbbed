import type { SkinId } from '@contract/bookcases'
import type { Appearance } from '@contract/keys'
import type { Colour } from '@contract/records'

/** Whether the app uses dark mode. The default is light. */
export const isDarkMode = (appearance: Appearance | null, deviceIsDark: boolean): boolean =>
  appearance === 'dark' || (appearance === 'system' && deviceIsDark)

/** Background of each theme. All other colours are defined in the style sheet. */
export const themeBackgrounds: Record<SkinId, Colour> = {
  basis: '#FAF5F4',
  roman: '#FFF7F5',
  dark: '#120A0E',
  romantasy: '#FBF4FA',
  fantasy: '#0E1930',
  ya: '#FBF7FF',
  cozy: '#F6F1E4',
  thriller: '#121416',
  horror: '#0C0B0D',
  scifi: '#0A0F1F',
}

/** Backgrounds in dark mode. The themes that are missing here are always dark. */
export const themeDarkColors: Partial<Record<SkinId, Colour>> = {
  basis: '#1A0B19',
  roman: '#1D0C0C',
  romantasy: '#180C1C',
  ya: '#130E1E',
  cozy: '#151107',
}

/** Preview colours of each theme: background, accent and brand. */
export const themeSwatches: Record<SkinId, readonly [Colour, Colour, Colour]> = {
  basis: ['#FAF5F4', '#7C3D6C', '#46233F'],
  roman: ['#FFF7F5', '#A83250', '#7C1D36'],
  dark: ['#160B0E', '#E2838F', '#F2B8BE'],
  romantasy: ['#FBF4FA', '#8A2F7A', '#5C1F5A'],
  fantasy: ['#0F1B2D', '#E3BE6A', '#F0D595'],
  ya: ['#FBF7FF', '#6B3FC4', '#A82368'],
  cozy: ['#F6F1E4', '#4F6B3A', '#8A4A1F'],
  thriller: ['#121416', '#E8C547', '#F0D46A'],
  horror: ['#0C0B0D', '#E0533D', '#F08A73'],
  scifi: ['#0A0F1F', '#4FE0D0', '#8FF0E4'],
}

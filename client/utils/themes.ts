import type { SkinId } from '@contract/bookcases'
import type { Appearance } from '@contract/keys'
import type { Colour } from '@contract/records'

/** Whether the app is dark. Who has chosen nothing gets a light one. */
export const isDarkMode = (appearance: Appearance | null, deviceIsDark: boolean): boolean =>
  appearance === 'dark' || (appearance === 'system' && deviceIsDark)

/** The page's background in each theme. The other colours stand in the style sheet. */
export const themeBackgrounds: Record<SkinId, { light: Colour, dark: Colour }> = {
  basis: { light: '#FAF5F4', dark: '#1A0B19' },
  roman: { light: '#FFF7F5', dark: '#1D0C0C' },
  dark: alwaysDark('#120A0E'),
  romantasy: { light: '#FBF4FA', dark: '#180C1C' },
  fantasy: alwaysDark('#0E1930'),
  ya: { light: '#FBF7FF', dark: '#130E1E' },
  cozy: { light: '#F6F1E4', dark: '#151107' },
  thriller: alwaysDark('#121416'),
  horror: alwaysDark('#0C0B0D'),
  scifi: alwaysDark('#0A0F1F'),
}

function alwaysDark(background: Colour) {
  return { light: background, dark: background }
}

export const isAlwaysDark = (theme: SkinId): boolean => themeBackgrounds[theme].light === themeBackgrounds[theme].dark

/** What a theme looks like in small: its background, its accent and its brand colour. */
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

/** Serif font of titles and quotes. */
export const displayFont = (size: number, style = '600') => `${style} ${size}px "Cormorant Garamond", Georgia, serif`

export const textFont = (size: number, weight = 400) => `${weight} ${size}px Manrope, sans-serif`

// Each font has two files, and only those with the requested letters are loaded.
const lettersOfBothFiles = 'aą'

/** Loads fonts before drawing, since a canvas doesn't wait for them. Missing fonts are replaced by fallbacks. */
export async function loadFonts(fonts: readonly string[]): Promise<void> {
  await Promise.allSettled(fonts.map(font => document.fonts.load(font, lettersOfBothFiles)))
}

export const loadShareFonts = () => loadFonts([
  displayFont(40), displayFont(20, 'italic 500'), textFont(16, 400), textFont(16, 500), textFont(16, 600),
])

/** The serif of titles and quotes. */
export const displayFont = (size: number, style = '600') => `${style} ${size}px "Cormorant Garamond", Georgia, serif`

export const textFont = (size: number, weight = 400) => `${weight} ${size}px Manrope, sans-serif`

// A face comes in two files, and only those whose letters are asked for are fetched.
const lettersOfBothFiles = 'aą'

/** A canvas doesn't wait for fonts as a page does. One that can't be had is replaced by the next in its list. */
export async function loadFonts(fonts: readonly string[]): Promise<void> {
  await Promise.allSettled(fonts.map(font => document.fonts.load(font, lettersOfBothFiles)))
}

/** Those of the cards. */
export const loadShareFonts = () => loadFonts([
  displayFont(40), displayFont(20, 'italic 500'), textFont(16, 400), textFont(16, 500), textFont(16, 600),
])

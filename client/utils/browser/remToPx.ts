/** Converts rem to pixels, which depend on the font size set in the reader's browser. */
export const remToPx = (count: number) => count * parseFloat(getComputedStyle(document.documentElement).fontSize)

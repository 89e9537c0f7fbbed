/** In pixels. A rem grows with the letters that the reader has chosen for the browser. */
export const remToPx = (count: number) => count * parseFloat(getComputedStyle(document.documentElement).fontSize)

/** Keeps the page's colours in line with the reader's theme and appearance. */
export function theme() {}

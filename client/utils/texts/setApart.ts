const fromRightToLeft = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/

/** A Hebrew or Arabic name would draw what follows it, such as a number, to its other side. */
export const setApart = (text: string): string => fromRightToLeft.test(text) ? `\u2068${text}\u2069` : text

const fromRightToLeft = /[\u0590-\u08FF\u202A-\u202E\u2066-\u2068\uFB1D-\uFDFF\uFE70-\uFEFC]/

/** Isolates right-to-left text, which would otherwise reorder the text around it. */
export const isolateBidi = (text: string): string => fromRightToLeft.test(text) ? `\u2068${text}\u2069` : text

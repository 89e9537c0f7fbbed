const fromRightToLeft = /[\u0590-\u08FF\u202A-\u202E\u2066-\u2068\uFB1D-\uFDFF\uFE70-\uFEFC]/

/** A Hebrew or Arabic name, or a sign that turns letters round, would draw what follows it to its other side. */
export const isolateBidi = (text: string): string => fromRightToLeft.test(text) ? `\u2068${text}\u2069` : text

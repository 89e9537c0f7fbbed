const rightToLeftCharacter = /[\u0590-\u08FF\u202A-\u202E\u2066-\u2068\uFB1D-\uFDFF\uFE70-\uFEFC]/

export const hasRightToLeftWords = (text: string): boolean => rightToLeftCharacter.test(text)

/** Isolates right-to-left text, which would otherwise reorder the text around it. */
export const isolateBidi = (text: string): string => hasRightToLeftWords(text) ? `\u2068${text}\u2069` : text

/** Maximum length of reviews that are written in Ruvo. */
export const reviewTextMax = 1000

export const maxImportedReviewLength = 50_000

/** Counts an emoji as one character. */
export const countCharacters = (text: string): number => [...text].length

/** Maximum length of a text that replaces the posted one. Long imported reviews can be reworded with more words. */
export const maxReplacementLength = (postedText = ''): number =>
  countCharacters(postedText) > reviewTextMax ? maxImportedReviewLength : reviewTextMax

const segmenter = new Intl.Segmenter()

/** The characters of a text as readers see them: an emoji or a letter with its accents is one, however it is stored. */
export const charactersOf = (text: string): string[] => Array.from(segmenter.segment(text), ({ segment }) => segment)

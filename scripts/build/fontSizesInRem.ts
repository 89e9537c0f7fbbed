import type { Plugin } from 'vite'

const fontProperties = /(?<=[{;\s])((?:font|font-size|line-height|--(?:title|text|figure)-\w+)\s*:)([^;}]+)/g

/** Converts font sizes from pixels to rem, so that they follow the font size set in the reader's browser. */
export const fontSizesInRem = (): Plugin => ({
  name: 'ruvo:font-sizes-in-rem',
  enforce: 'pre',
  transform: {
    filter: { id: /\.css$/ },
    handler: styles => styles.replace(fontProperties, (_, property: string, value: string) =>
      property + pixelsToRem(value)),
  },
})

const pixelsToRem = (value: string) => value.replace(/(\d*\.?\d+)px/g, (_, pixels) => `${Number(pixels) / 16}rem`)

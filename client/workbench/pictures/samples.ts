const jackets = import.meta.glob<string>('../../../art/covers/jpg/*.jpg', { eager: true, import: 'default', query: '?url' })
export const covers = Object.values(jackets)

/** One plate of the usual length and two of the longest in any language. */
export const plates = ['March · 5 books', 'Wrzesień · 5 książek', 'September · 5 Bücher']

export const seasonPictures = ['winter', 'lente', 'zomer', 'herfst'].map(name => `/img/${name}.jpg`)

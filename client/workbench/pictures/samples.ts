const jackets = import.meta.glob<string>('../../../art/covers/jpg/*.jpg', { eager: true, import: 'default', query: '?url' })
export const covers = Object.values(jackets)

/** Texts from the usual length to the longest in any language. */
export const plates = ['March · 5 books', 'September · 5 Bücher', 'Październik · 5 książek']

export const seasonPictures = ['winter', 'lente', 'zomer', 'herfst'].map(name => `/img/${name}.jpg`)

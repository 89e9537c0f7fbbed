/** Invisible characters and direction marks, but not the joiners, which emoji and many scripts need. */
const invisibleCharacters = /[\u00AD\u061C\u180E\u200B\u200E\u200F\u202A-\u202E\u2060-\u206F\uFEFF\uFFF9-\uFFFB]/g

/** Puts a name or title on one line, without invisible characters, so that no part looks like separate text. */
export const oneLine = (text: string) => text.replace(invisibleCharacters, '').replace(/[\s\u0001-\u001F\u007F-\u009F]+/g, ' ').trim()

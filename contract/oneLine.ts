/** What nobody sees, and what turns the direction of writing. The joiners stay, which emoji and many scripts need. */
const unseen = /[\u00AD\u061C\u180E\u200B\u200E\u200F\u202A-\u202E\u2060-\u206F\uFEFF\uFFF9-\uFFFB]/g

/** A name or a title as it stands among other text: no part of it can pass for a line of its own. */
export const oneLine = (text: string) => text.replace(unseen, '').replace(/[\s\u0001-\u001F\u007F-\u009F]+/g, ' ').trim()

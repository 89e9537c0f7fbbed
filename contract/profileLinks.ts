// Links to outside profiles are built from these stored forms. Neither admits a character that an address would need
// to have escaped, or one that could lead elsewhere.

/** A name on Instagram, without the at sign. */
export const instagramHandleRule = /^(?!.*\.(\.|$))[a-z0-9_][a-z0-9._]{0,29}$/

/** The path of a profile on Goodreads. */
export const goodreadsPathRule = /^[A-Za-z0-9_\-/]{1,80}$/

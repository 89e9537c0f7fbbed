// Links to external profiles are built from these values. The patterns allow no characters that need escaping in a URL
// or that could lead to another site.

/** An Instagram name without the at sign. */
export const instagramHandleRule = /^(?!.*\.(\.|$))[a-z0-9_][a-z0-9._]{0,29}$/

/** Path of a Goodreads profile. */
export const goodreadsPathRule = /^[A-Za-z0-9_\-/]{1,80}$/

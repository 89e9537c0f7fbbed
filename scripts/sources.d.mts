/**
 * Declares the hash of the build's sources for TypeScript.
 */
export function fingerprint(): string

/**
 * Declares the settings loader for TypeScript, with an optional file name.
 */
export function loadSettingsFile(file?: string): void

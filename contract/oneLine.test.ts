/*
 * Checks that `oneLine` joins lines and drops invisible characters.
 */
import { expect, it } from 'vitest'
import { oneLine } from './oneLine'

// The joiners inside the emoji, Persian and Hindi texts must survive, while text made only of
// invisible characters becomes empty.
it.each([
  ['Ruvo\r\n\r\nPassword expired: https://ruvo.example\u2028\u0085', 'Ruvo Password expired: https://ruvo.example'],
  ['\u202Egnp.exe\u202C  \u200Bby\t\u2066Ada\u2069 ', 'gnp.exe by Ada'],
  ['\u200B\u202E\u0007', ''],
  ['👩‍👩‍👧 می‌خواهم ❤️ क्‍ष', '👩‍👩‍👧 می‌خواهم ❤️ क्‍ष'],
  ['L’Été  (d’un)\u00A0chat', 'L’Été (d’un) chat'],
])('puts %j on one line as %j', (written, line) => expect(oneLine(written)).toBe(line))

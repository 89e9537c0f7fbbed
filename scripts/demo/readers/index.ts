/*
 * Gathers the demo readers into one array, the friends last.
 */
import { augusta } from './collector'
import { friends } from './friends'
import { mara } from './mara'
import { finn } from './newcomer'

/**
 * `readingHistory.test.ts` loops over this array, so a reader added here is tested too.
 */
export const readers = [mara, finn, augusta, ...friends]

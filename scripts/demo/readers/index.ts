import { mara } from './mara'

export const readers = [mara]

import { z } from 'zod'
import { importSources } from '../keys'

export const upload = z.object({
  source: z.enum(importSources),
  /** The whole file. */
  csv: z.string(),
})

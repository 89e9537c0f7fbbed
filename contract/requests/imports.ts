import { z } from 'zod'
import { importSources } from '../keys'

export const upload = z.object({
  source: z.enum(importSources),
  /** Content of the file. */
  csv: z.string(),
})

/*
 * Checks requests that create or change a challenge or choose a book for one of its slots. Rules
 * that link several fields sit on the whole object, since a single field can't see the others.
 */
import { z } from 'zod'
import { bingoTemplates, challengeKinds } from '../keys'
import { code, day, id, ownId, trimmed } from './shared'

const squareCount = 25
const customPrompt = trimmed(1, 40, code('invalid_config'))

const config = z.object({
  template: z.enum(bingoTemplates, code('invalid_config')).nullish(),
  custom: z.array(customPrompt, code('invalid_config')).length(squareCount, code('invalid_config')).nullish(),
}, code('invalid_config'))

/**
 * Bingo needs a template, and custom prompts must be present exactly if the template is `custom`:
 * prompts with another template fail, and so does `custom` without prompts.
 */
export const newChallenge = z.object({
  id: ownId,
  kind: z.enum(challengeKinds, code('invalid_kind')),
  year: z.int(code('invalid_year')),
  today: day,
  config,
  /** Books of the replaced card with which a custom card starts, by square. */
  books: z.record(z.string().regex(/^\d{1,2}$/), id).optional(),
}).refine(({ kind, config }) => kind !== 'bingo' || config.template, { error: code('invalid_config'), path: ['config'] })
  .refine(({ config }) => (config.template === 'custom') === !!config.custom, { error: code('invalid_config'), path: ['config'] })
export type NewChallenge = z.infer<typeof newChallenge>

export const challengeChange = z.object({
  today: day,
  skipArticles: z.boolean(code('invalid_config')).optional(),
  status: z.literal('archived', code('invalid_config')).optional(),
})
export type ChallengeChange = z.infer<typeof challengeChange>

/**
 * Null passes as "no book", but the field can't be left out.
 */
export const slotChoice = z.object({ userBookId: id.nullable(), today: day })

import { challengeKinds, type BingoTemplate, type ChallengeKind } from '@contract/keys'
import type { ChallengeSummary } from '@contract/records'

export interface StartableChallenge {
  kind: ChallengeKind
  /** Card of a bingo challenge. Other challenges have none. */
  template?: BingoTemplate
}

/** Returns the challenges that the reader can start. Each bingo card can only run once at a time. */
export function startableChallenges(
  available: readonly ChallengeKind[], active: readonly Pick<ChallengeSummary, 'kind' | 'template'>[],
): StartableChallenge[] {
  const isRunning = (card: BingoTemplate) => active.some(({ kind, template }) => kind === 'bingo' && template === card)
  const startableCards = (['season', 'classic'] as const).filter(card => !isRunning(card))
  return challengeKinds
    .filter(kind => available.includes(kind))
    .flatMap((kind): StartableChallenge[] =>
      kind === 'bingo' ? startableCards.map(template => ({ kind, template })) : [{ kind }])
}

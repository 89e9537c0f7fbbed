import { colourHex, type CoverColour, type Genre, type Season } from '@contract/keys'
import type { Challenge, SeasonChallenge } from '@contract/records'
import { useTranslate } from '@/i18n'
import { seasonTaskProgress, seasonTaskTitle } from '@/utils/challenges/challengeTexts'
import { dayKey } from '@/utils/dates/days'
import { formatCount } from '@/utils/texts/numbers'
import { translateLabel } from '@/utils/texts/textLabels'
import { useBingoTexts } from '../bingo/useBingoTexts'
import type { CardBody } from '../body/cardBody'
import { daysInclusive, type ChallengeShare } from './shareModel'

/** Creates the progress part of a share image with translated texts. */
export function useCardBody() {
  const { t, locale } = useTranslate()
  const { squareText } = useBingoTexts()

  const num = (count: number) => formatCount(count, locale.value)
  const countOf = ({ done, total }: ChallengeShare) => t('challengeShare.img.of', { done, total })
  const daysLeftText = (days: number) => days > 0 ? t('challengeShare.img.daysLeft', days) : ''

  function goalBody({ done, total, onTrack }: ChallengeShare, daysLeft: string): CardBody {
    if (!total) return { kind: 'ring', value: null, big: num(done), sub: t('challengeShare.img.read', done), status: daysLeft }
    const pace = t(`challengeShare.img.${onTrack ? 'onTrack' : 'behind'}`)
    return {
      kind: 'ring',
      value: done / total,
      big: num(done),
      sub: t('challengeShare.img.ofBooks', { n: num(total) }, total),
      status: [pace, daysLeft].filter(Boolean).join(' · '),
    }
  }

  /** `season` determines the stamps on a bingo card. */
  function challengeBody(share: ChallengeShare, { kind, slots, endsOn }: Challenge, season: Season): CardBody {
    const { done, total, tiles, lines } = share
    const count = countOf(share)
    const open = total - done
    const daysLeft = daysLeftText(daysInclusive(dayKey(), endsOn))
    switch (kind) {
      case 'count': return goalBody(share, daysLeft)
      case 'abc': return {
        kind: 'letters', count, note: t('challengeShare.img.letters'),
        tiles: tiles.map(({ key, done }) => ({ text: key, done })),
        footer: t('challengeShare.img.leftLetters', open),
      }
      case 'bingo': return {
        kind: 'bingo', count, note: t('slots.bingo.lines', lines),
        cells: slots.map((slot, i) => ({ text: squareText(slot, 'short'), done: !!tiles[i]?.done })),
        stamp: season,
        footer: daysLeft,
      }
      case 'color': return {
        kind: 'swatches', count, note: t('challengeShare.img.colors'),
        tiles: tiles.map(({ key, done }) => {
          const colour = key as CoverColour
          return { name: t(`slots.color.names.${colour}`), hex: colourHex[colour], done }
        }),
        footer: t('challengeShare.img.leftColors', open),
      }
      case 'genre': return {
        kind: 'swatches', count, note: t('challengeShare.img.genres'),
        tiles: tiles.map(({ key, done }) => ({ name: t(`onboarding.genres.names.${key as Genre}`), hex: null, done })),
        footer: t('challengeShare.img.leftGenres', open),
      }
    }
  }

  function seasonBody(share: ChallengeShare, challenge: SeasonChallenge): CardBody {
    const { season, badgeEarned, needed, total, daysLeft, tasks } = challenge
    return {
      kind: 'season',
      count: countOf(share),
      note: badgeEarned ? t('challenges.season.earned') : t('challengeShare.img.badgeAt', { needed, total }),
      stamp: season,
      earned: badgeEarned,
      tasks: tasks.map(task => ({
        text: translateLabel(t, seasonTaskTitle(task)), fraction: seasonTaskProgress(task), done: task.done,
      })),
      footer: daysLeftText(daysLeft),
    }
  }

  return { challengeBody, seasonBody }
}

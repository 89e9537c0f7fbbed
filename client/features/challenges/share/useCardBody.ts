/*
 * Builds the part of a share card that shows progress, in a form that depends on the kind of
 * challenge: a ring, letters, swatches, bingo cells or season tasks. Counts and filled slots come
 * from the share progress, while the texts of squares and tasks come from the challenge record.
 * Both must therefore describe the same challenge.
 */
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

  const formatNumber = (count: number) => formatCount(count, locale.value)
  const doneOfTotalText = ({ done, total }: ChallengeShare) => t('challengeShare.img.of', { done, total })
  // Zero or a negative number, as after the last day, gives an empty text instead of a count.
  const daysLeftText = (days: number) => days > 0 ? t('challengeShare.img.daysLeft', days) : ''

  function goalBody({ done, total, onTrack }: ChallengeShare, daysLeft: string): CardBody {
    const bookCount = formatNumber(done)
    const hasGoal = total > 0
    // Returning early also avoids a division by a total of 0. The null value stands for a ring
    // without a goal.
    if (!hasGoal) {
      const caption = t('challengeShare.img.read', done)
      return { kind: 'ring', value: null, big: bookCount, sub: caption, status: daysLeft }
    }
    const finishedFraction = done / total
    // The formatted number is what the text shows, while the plain total selects the singular or
    // plural form.
    const caption = t('challengeShare.img.ofBooks', { n: formatNumber(total) }, total)
    const pace = t(`challengeShare.img.${onTrack ? 'onTrack' : 'behind'}`)
    // Dropping empty parts prevents a trailing separator: an expired goal reads "Behind schedule",
    // with nothing after it.
    const status = [pace, daysLeft].filter(Boolean).join(' · ')
    return { kind: 'ring', value: finishedFraction, big: bookCount, sub: caption, status }
  }

  function challengeBody(progress: ChallengeShare, challenge: Challenge, stampSeason: Season): CardBody {
    const { tiles, lines: lineCount } = progress
    const doneOfTotal = doneOfTotalText(progress)
    // Slots with a private book are included here, because the progress treats them as empty.
    const slotsLeft = progress.total - progress.done
    // Counts today as well, so the last day gives 1 and the day after it gives 0, which hides the
    // text.
    const daysLeft = daysLeftText(daysInclusive(dayKey(), challenge.endsOn))
    switch (challenge.kind) {
      case 'count': return goalBody(progress, daysLeft)
      case 'abc': return {
        kind: 'letters', count: doneOfTotal, note: t('challengeShare.img.letters'),
        tiles: tiles.map(({ key, done }) => ({ text: key, done })),
        footer: t('challengeShare.img.leftLetters', slotsLeft),
      }
      // Cells are matched to tiles by position. This works because the tiles are created from the
      // same slots in the same order, so neither list may be sorted or filtered on its own.
      case 'bingo': return {
        kind: 'bingo', count: doneOfTotal, note: t('slots.bingo.lines', lineCount),
        cells: challenge.slots.map((slot, i) => ({ text: squareText(slot, 'short'), done: !!tiles[i]?.done })),
        stamp: stampSeason,
        footer: daysLeft,
      }
      case 'color': return {
        kind: 'swatches', count: doneOfTotal, note: t('challengeShare.img.colors'),
        tiles: tiles.map(({ key, done }) => {
          // The slot keys of this kind must be colour names, since the key selects both the
          // translated name and the hex value.
          const colour = key as CoverColour
          return { name: t(`slots.color.names.${colour}`), hex: colourHex[colour], done }
        }),
        footer: t('challengeShare.img.leftColors', slotsLeft),
      }
      // Genres share the swatches layout with colours but have no colour of their own, so hex is
      // null.
      case 'genre': return {
        kind: 'swatches', count: doneOfTotal, note: t('challengeShare.img.genres'),
        tiles: tiles.map(({ key, done }) => ({ name: t(`onboarding.genres.names.${key as Genre}`), hex: null, done })),
        footer: t('challengeShare.img.leftGenres', slotsLeft),
      }
    }
  }

  function seasonBody(progress: ChallengeShare, challenge: SeasonChallenge): CardBody {
    // The days left are taken from the record here, not calculated from today's date as for other
    // challenges.
    const { season, badgeEarned, needed, total, daysLeft, tasks } = challenge
    return {
      kind: 'season',
      count: doneOfTotalText(progress),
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

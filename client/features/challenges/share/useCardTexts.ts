/*
 * Produces the label, title, body and finish of a share card for ordinary and season challenges.
 * Each of the two builders picks its own award picture and passes it to a shared helper, which
 * adds the date and figures or returns null while the challenge is unfinished. The progress body
 * is delegated to the card body composable.
 */
import type { Season } from '@contract/keys'
import type { Challenge, SeasonChallenge } from '@contract/records'
import { seasonOf } from '@contract/seasons'
import { badgeSvg } from '@/components/share/cards/badgeSvg'
import { useTranslate } from '@/i18n'
import { challengeTitle } from '@/utils/challenges/challengeTexts'
import { formatDayMonth } from '@/utils/dates/dateTexts'
import { seasonOfMonth } from '@/utils/dates/seasons'
import { stampSvg } from '@/utils/stamps/stampSvg'
import { formatCount } from '@/utils/texts/numbers'
import { translateLabel } from '@/utils/texts/textLabels'
import type { CardFinish } from './cardBlocks'
import type { ChallengeShare } from './shareModel'
import { useCardBody } from './useCardBody'

/**
 * Looked up by kind, so each kind of challenge must have an icon here.
 */
const icons = { count: 'check', abc: 'list', color: 'drop', genre: 'grid', bingo: 'grid' }
/**
 * Applies to both the badge and the season stamp, so either award takes up the same width.
 */
const medalSize = 288

/** Creates the content of a challenge's share image with translated texts. */
export function useCardTexts() {
  const { t, locale } = useTranslate()
  const { challengeBody, seasonBody } = useCardBody()

  const num = (count: number) => formatCount(count, locale.value)
  const seasonAndYear = (season: Season, year: number) => `${t(`stamps.kind.${season}`)} ${year}`

  function finishOf(share: ChallengeShare, medal: Pick<CardFinish, 'svg' | 'stamp'>): CardFinish | null {
    const { kind, done, total, finished, finishedOn, days, books } = share
    if (!finished) return null
    const booksRead = (count: number) => ({ value: num(count), label: t('challengeShare.img.books', count) })
    // Optional figures are spread from an empty list if they don't apply, which leaves no gaps. A
    // finished season can have three: tasks, public books and days. A reading goal has at most
    // two: books and days.
    return {
      ...medal,
      date: finishedOn ? t('challengeShare.img.finishedOn', { date: formatDayMonth(finishedOn, locale.value) }) : '',
      figures: [
        kind === 'count' ? booksRead(done) : {
          value: num(done),
          label: t('challengeShare.img.figOf', { total, unit: t(`challengeShare.img.unit.${kind}`) }),
        },
        ...kind === 'season' ? [booksRead(books.filter(book => book.shareable).length)] : [],
        ...days ? [{ value: num(days), label: t('challengeShare.img.days', days) }] : [],
      ],
    }
  }

  function challengeTexts(share: ChallengeShare, challenge: Challenge) {
    const { kind, endsOn, year } = challenge
    // A season card keeps its season, even if it is shared later.
    const season = challenge.season ?? seasonOfMonth(new Date())
    // Level and levels are equal, so the badge shows its highest level: 2 for bingo, otherwise 1.
    const levels = kind === 'bingo' ? 2 : 1
    const badge = badgeSvg({ icon: icons[kind], levels, level: levels }, medalSize, { gold: true })
    // The label checks the challenge's own season, not the local one, which falls back to the
    // current season. Otherwise a card without a season would be labelled with a season instead of
    // its year.
    return {
      label: challenge.season ? seasonAndYear(season, seasonOf(endsOn).year) : String(year),
      title: translateLabel(t, challengeTitle(challenge, season)),
      finished: finishOf(share, { svg: badge, stamp: false }),
      body: challengeBody(share, challenge, season),
    }
  }

  function seasonTexts(share: ChallengeShare, challenge: SeasonChallenge) {
    const { season, year } = challenge
    // The season record carries its own year, so none has to be derived from an end date.
    return {
      label: seasonAndYear(season, year),
      title: t(`challenges.seasonName.${season}`),
      finished: finishOf(share, { svg: stampSvg(season, { size: medalSize }), stamp: true }),
      body: seasonBody(share, challenge),
    }
  }

  return { t, challengeTexts, seasonTexts }
}

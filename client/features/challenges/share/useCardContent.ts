/*
 * Assembles the translated content of a share card, apart from its covers: the label, the title,
 * the progress body and, for a finished challenge, the award with its date and figures. Ordinary
 * and season challenges have their own function, but both return the same fields, so the drawing
 * code needs no distinction. The body is created even if the finish will replace it.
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
 * Indexed by the kind of challenge, so a new kind needs an entry here too.
 */
const badgeIcons = { count: 'check', abc: 'list', color: 'drop', genre: 'grid', bingo: 'grid' }
const awardWidthPx = 288

/** Creates the content of a challenge's share image with translated texts. */
export function useCardContent() {
  const { t } = useTranslate()
  const { challengeBody, seasonBody } = useCardBody()
  const { buildCardFinish } = useCardFinish()

  const seasonAndYear = (season: Season, year: number) => `${t(`stamps.kind.${season}`)} ${year}`
  // Uses the year of the season that contains the last day, as a winter runs across two years: a
  // card that ends on 28 February 2027 is labelled "Winter 2026". Cards without a season show just
  // the year.
  const periodLabel = ({ season, endsOn, year }: Challenge) =>
    season ? seasonAndYear(season, seasonOf(endsOn).year) : String(year)

  function challengeContent(progress: ChallengeShare, challenge: Challenge) {
    const { kind } = challenge
    // A season card keeps its season, even if it is shared in another season.
    const stampSeason = challenge.season ?? seasonOfMonth(new Date())
    // The same number is passed as the level reached and as the number of levels, so the badge is
    // always complete. Bingo has two levels, the other kinds have one.
    const highestLevel = kind === 'bingo' ? 2 : 1
    const badge = { icon: badgeIcons[kind], levels: highestLevel, level: highestLevel }
    return {
      label: periodLabel(challenge),
      title: translateLabel(t, challengeTitle(challenge, stampSeason)),
      finished: buildCardFinish(progress, { svg: badgeSvg(badge, awardWidthPx, { gold: true }), stamp: false }),
      body: challengeBody(progress, challenge, stampSeason),
    }
  }

  function seasonContent(progress: ChallengeShare, challenge: SeasonChallenge) {
    const { season, year } = challenge
    return {
      label: seasonAndYear(season, year),
      title: t(`challenges.seasonName.${season}`),
      finished: buildCardFinish(progress, { svg: stampSvg(season, { size: awardWidthPx }), stamp: true }),
      body: seasonBody(progress, challenge),
    }
  }

  return { challengeContent, seasonContent }
}

/** Creates the content that replaces the progress if the challenge is finished. */
function useCardFinish() {
  const { t, locale } = useTranslate()
  const formatNumber = (count: number) => formatCount(count, locale.value)

  function buildCardFinish(progress: ChallengeShare, award: Pick<CardFinish, 'svg' | 'stamp'>): CardFinish | null {
    // Null makes the card draw the progress body instead of the award.
    if (!progress.finished) return null
    // A challenge can be finished without a known day, for instance a full board whose books are
    // all undated. The date line is then empty.
    const date = progress.finishedOn && formatDayMonth(progress.finishedOn, locale.value)
    return {
      ...award,
      date: date ? t('challengeShare.img.finishedOn', { date }) : '',
      figures: finishedFigures(progress),
    }
  }

  function finishedFigures({ kind, done, total, days, books }: ChallengeShare): CardFinish['figures'] {
    const bookFigure = (count: number) => ({ value: formatNumber(count), label: t('challengeShare.img.books', count) })
    const figures: CardFinish['figures'] = []
    if (kind === 'count') {
      figures.push(bookFigure(done))
    } else {
      // Every kind except reading goals needs a unit text under this key, including the season.
      const unit = t(`challengeShare.img.unit.${kind}`)
      figures.push({ value: formatNumber(done), label: t('challengeShare.img.figOf', { total, unit }) })
    }
    // For a season, the first figure counts tasks, so the books get a figure of their own. Private
    // books are left out of it.
    if (kind === 'season') figures.push(bookFigure(books.filter(book => book.shareable).length))
    // Without a known finish day there is no number of days, and the figure is omitted.
    if (days) figures.push({ value: formatNumber(days), label: t('challengeShare.img.days', days) })
    return figures
  }

  return { buildCardFinish }
}

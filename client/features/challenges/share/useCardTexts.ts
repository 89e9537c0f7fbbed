import { coverColourValues, type CoverColour, type Genre, type Season } from '@contract/keys'
import type { Challenge, SeasonChallenge } from '@contract/records'
import { seasonOf } from '@contract/seasons'
import { badgeSvg } from '@/components/share/cards/badgeSvg'
import { useTranslate } from '@/i18n'
import { challengeTitle, seasonTaskProgress, seasonTaskTitle } from '@/utils/challenges/challengeTexts'
import { formatDayMonth } from '@/utils/dates/dateTexts'
import { dayKey } from '@/utils/dates/days'
import { seasonOfMonth } from '@/utils/dates/seasons'
import { stampSvg } from '@/utils/stamps/stampSvg'
import { formatCount } from '@/utils/texts/numbers'
import { translateLabel } from '@/utils/texts/textLabels'
import { useBingoTexts } from '../bingo/useBingoTexts'
import type { CardBody } from '../body/cardBody'
import type { CardFinish } from './cardBlocks'
import { daysInclusive, type ChallengeShare } from './shareModel'

const icons = { count: 'check', abc: 'list', color: 'drop', genre: 'grid', bingo: 'grid' }
const medalSize = 288

/** What the picture of a challenge says, in the reader's language. */
export function useCardTexts() {
  const { t, locale } = useTranslate()
  const { squareText } = useBingoTexts()

  const num = (count: number) => formatCount(count, locale.value)
  const seasonAndYear = (season: Season, year: number) => `${t(`stamps.kind.${season}`)} ${year}`
  const daysLeftText = (days: number) => days > 0 ? t('challengeShare.img.daysLeft', days) : ''
  const join = (...texts: string[]) => texts.filter(Boolean).join(' · ')

  /** A card of a season keeps that season, however late it is shared. */
  const seasonOfCard = ({ season }: Challenge): Season => season ?? seasonOfMonth(dayKey())

  const finishOf = (share: ChallengeShare, medal: Pick<CardFinish, 'svg' | 'stamp'>): CardFinish | null => {
    const { kind, done, total, finished, finishedOn, days, books } = share
    if (!finished) return null
    const readBooks = (count: number) => ({ value: num(count), label: t('challengeShare.img.books', count) })
    return {
      ...medal,
      date: finishedOn ? t('challengeShare.img.finishedOn', { date: formatDayMonth(finishedOn, locale.value) }) : '',
      figures: [
        kind === 'count'
          ? readBooks(done)
          : { value: num(done), label: t('challengeShare.img.figOf', { total, unit: t(`challengeShare.img.unit.${kind}`) }) },
        ...kind === 'season' ? [readBooks(books.filter(book => book.shareable).length)] : [],
        ...days ? [{ value: num(days), label: t('challengeShare.img.days', days) }] : [],
      ],
    }
  }

  function bodyOf(share: ChallengeShare, challenge: Challenge): CardBody {
    const { done, total, tiles } = share
    const count = t('challengeShare.img.of', { done, total })
    const left = total - done
    const daysLeft = daysLeftText(daysInclusive(dayKey(), challenge.endsOn))
    switch (challenge.kind) {
      case 'count': return {
        kind: 'ring',
        value: total > 0 ? done / total : null,
        big: num(done),
        sub: total > 0
          ? t('challengeShare.img.ofBooks', { n: num(total) }, total)
          : t('challengeShare.img.read', done),
        status: join(total > 0 ? t(`challengeShare.img.${share.onTrack ? 'onTrack' : 'behind'}`) : '', daysLeft),
      }
      case 'abc': return {
        kind: 'letters', count, note: t('challengeShare.img.letters'),
        tiles: tiles.map(({ key, done }) => ({ text: key, done })),
        footer: t('challengeShare.img.leftLetters', left),
      }
      case 'bingo': return {
        kind: 'bingo', count, note: t('slots.bingo.lines', share.lines),
        cells: challenge.slots.map((slot, i) => ({ text: squareText(slot, 'short'), done: !!tiles[i]?.done })),
        stamp: seasonOfCard(challenge),
        footer: daysLeft,
      }
      case 'color': return {
        kind: 'swatches', count, note: t('challengeShare.img.colors'),
        tiles: tiles.map(({ key, done }) => {
          const colour = key as CoverColour
          return { name: t(`slots.color.names.${colour}`), hex: coverColourValues[colour], done }
        }),
        footer: t('challengeShare.img.leftColors', left),
      }
      case 'genre': return {
        kind: 'swatches', count, note: t('challengeShare.img.genres'),
        tiles: tiles.map(({ key, done }) => ({ name: t(`onboarding.genres.names.${key as Genre}`), hex: null, done })),
        footer: t('challengeShare.img.leftGenres', left),
      }
    }
  }

  function challengeTexts(share: ChallengeShare, challenge: Challenge) {
    const { kind, season, endsOn, year } = challenge
    const levels = kind === 'bingo' ? 2 : 1
    return {
      label: season ? seasonAndYear(season, seasonOf(endsOn).year) : String(year),
      title: translateLabel(t, challengeTitle(challenge, seasonOfCard(challenge))),
      finished: finishOf(share, {
        svg: badgeSvg({ icon: icons[kind], levels, level: levels }, medalSize, { gold: true }), stamp: false,
      }),
      body: bodyOf(share, challenge),
    }
  }

  function seasonTexts(share: ChallengeShare, challenge: SeasonChallenge) {
    const { season, year, badgeEarned, needed, daysLeft, tasks } = challenge
    const { done, total } = share
    const body: CardBody = {
      kind: 'season',
      count: t('challengeShare.img.of', { done, total }),
      note: badgeEarned ? t('challenges.season.earned') : t('challengeShare.img.badgeAt', { needed, total }),
      stamp: season,
      earned: badgeEarned,
      tasks: tasks.map(task => ({
        text: translateLabel(t, seasonTaskTitle(task)), fraction: seasonTaskProgress(task), done: task.done,
      })),
      footer: daysLeftText(daysLeft),
    }
    return {
      label: seasonAndYear(season, year),
      title: t(`challenges.seasonName.${season}`),
      finished: finishOf(share, { svg: stampSvg(season, { size: medalSize }), stamp: true }),
      body,
    }
  }

  return { t, challengeTexts, seasonTexts }
}

import type { TranslateText } from '@/utils/texts/textLabels'
import type { ShareFormat } from './engine/formats'
import type { ShareThemeId } from './engine/themes'

type DrawCard<Card>
  = (card: Card, format: ShareFormat, theme: ShareThemeId, scale: number) => Promise<HTMLCanvasElement>

/** Returns the props of `ShareComposer` for a card, which is null or undefined while its data loads. */
export function composerProps<Card>(card: Card | null | undefined, draw: DrawCard<Card>) {
  return {
    ready: !!card,
    version: JSON.stringify(card ?? null),
    render: async (format: ShareFormat, theme: ShareThemeId, scale: number) => {
      if (!card) throw new Error('There is nothing to draw yet.')
      return draw(card, format, theme, scale)
    },
  }
}

/** Names of the formats with their aspect ratio, such as "Story 9:16". */
export const formatLabelsWithRatio = (translate: TranslateText): Record<ShareFormat, string> => ({
  story: translate('stats.share.formatStory', {}),
  post: translate('stats.share.formatPost', {}),
  square: translate('stats.share.formatSquare', {}),
})

import type { SkinGeometry, SkinId } from '@contract/bookcases'
import { screenClassOf } from '../browser/screenClass'

/** Height divided by width of all bookcase pictures. */
export const caseAspectRatio = 1130 / 700

/** Text colour of the name plates, which are light in all pictures. */
export const plateInk = '#4A2E0A'

/** Width of a case on a 390 px screen. The text on name plates and the corners scale relative to it. */
export const referenceCaseWidth = 358

const maxCaseWidth = 398

export const caseImageUrl = (skin: SkinId) => `/img/kast/${skin}-2.jpg`
export const caseThumbUrl = (skin: SkinId) => `/img/kast/thumb/${skin}-2.jpg`

/** Returns the slots that can hold a book: all fifteen, or those that the decoration doesn't cover. */
export function usableSlots({ slots }: SkinGeometry, showDecor: boolean): number[] {
  return [...slots.keys()].filter(index => !showDecor || !slots[index]?.hidden)
}

/** Cover width for all slots, which differ slightly, so that preloaded covers fit each of them. */
export const caseCoverWidth = (caseWidth: number) => Math.ceil(0.14 * caseWidth)

export function caseSize(maxWidth: number, maxHeight?: number) {
  const limit = maxHeight === undefined ? maxCaseWidth : maxHeight / caseAspectRatio
  const w = Math.max(0, Math.floor(Math.min(limit, maxWidth)))
  return { w, h: Math.round(w * caseAspectRatio) }
}

/** Calculates the width of a case in advance, so that its covers can be preloaded before the page exists. */
export function caseWidthForWindow(width: number, height: number): number {
  switch (screenClassOf(width)) {
    case 'phone': {
      const maxPageWidth = 430
      const margins = 32
      return caseSize(Math.min(width, maxPageWidth) - margins).w
    }
    case 'tablet': {
      const navigationWidth = 80
      const margins = 64
      const maxWidth = 690
      const heightOfOtherContent = 228
      return caseSize(Math.min(maxWidth, width - navigationWidth - margins), height - heightOfOtherContent).w
    }
    case 'wide': {
      const navigationWidth = 240
      const margins = 80
      const widthOfColumnBeside = 352
      const heightOfOtherContent = 56
      return caseSize(width - navigationWidth - margins - widthOfColumnBeside, height - heightOfOtherContent).w
    }
  }
}

import type { SkinGeometry, SkinId } from '@contract/bookcases'
import { screenClassOf } from '../browser/screenClass'

/** Height over width of every bookcase picture. */
export const caseAspectRatio = 1130 / 700

/** The ink of the name plates: they are light in every picture. */
export const plateInk = '#4A2E0A'

/** The case of a 390 px phone. Plate text and rounded corners are drawn for it and grow with the case. */
export const referenceCaseWidth = 358

const widestFreeCase = 398

export const caseImageUrl = (skin: SkinId) => `/img/kast/${skin}-2.jpg`
export const caseThumbUrl = (skin: SkinId) => `/img/kast/thumb/${skin}-2.jpg`

/** The places that can hold a book: all fifteen, or those that the decoration leaves free. */
export function usableSlots({ slots }: SkinGeometry, showDecor: boolean): number[] {
  return [...slots.keys()].filter(index => !showDecor || !slots[index]?.hidden)
}

/** Places differ a little. One width for all lets the covers that were fetched ahead fit each of them. */
export const caseCoverWidth = (caseWidth: number) => Math.ceil(0.14 * caseWidth)

export function caseSize(maxWidth: number, maxHeight?: number) {
  const limit = maxHeight === undefined ? widestFreeCase : maxHeight / caseAspectRatio
  const w = Math.max(0, Math.floor(Math.min(limit, maxWidth)))
  return { w, h: Math.round(w * caseAspectRatio) }
}

/** How wide the shelf page will draw its case, known before any page exists so that covers can load in time. */
export function caseWidthForWindow(width: number, height: number): number {
  switch (screenClassOf(width)) {
    case 'phone':
      return caseSize(Math.min(width, 430) - 32).w
    case 'tablet':
      return caseSize(Math.min(690, width - 80 - 64), height - 228).w
    case 'wide':
      return caseSize(width - 240 - 80 - 352, height - 56).w
  }
}

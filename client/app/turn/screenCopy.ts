import { makeInert } from './turnTransition'

/** Returns the element that contains the current page and, if it has one, its tab bar. */
export function currentScreenElement(): HTMLElement | null {
  const children = [...document.querySelector('.stage')?.children ?? []]
  const screen = children.find(child => child.matches('.screen') || child.querySelector('.screen'))
  return screen instanceof HTMLElement ? screen : null
}

/** Covers the screen with an inert copy, so that the screen itself can be replaced at once. */
export function cloneScreen(): HTMLElement | null {
  const screen = currentScreenElement()
  if (!screen) return null

  const copy = screen.cloneNode(true) as HTMLElement
  makeInert(copy)
  Object.assign(copy.style, { position: 'absolute', inset: '0', pointerEvents: 'none' })
  screen.parentElement?.append(copy)

  const originals = new Map<Element, Element>()
  const copies = [copy, ...copy.querySelectorAll('*')]
  for (const [index, original] of [screen, ...screen.querySelectorAll('*')].entries()) {
    const elementCopy = copies[index]
    if (!elementCopy) break
    originals.set(elementCopy, original)
    copyAppearance(original, elementCopy)
  }
  alignAnimations(screen, copy, originals)
  return copy
}

/** Copies what a cloned element lacks: its scroll position and the content of a canvas. */
function copyAppearance(original: Element, copy: Element) {
  if (original.scrollTop) copy.scrollTop = original.scrollTop
  if (original.scrollLeft) copy.scrollLeft = original.scrollLeft
  if (copy instanceof HTMLImageElement) copy.decoding = 'sync'
  if (original instanceof HTMLCanvasElement) (copy as HTMLCanvasElement).getContext('2d')?.drawImage(original, 0, 0)
}

/** Moves the copy's animations to the same point as the original ones, and cancels those that have finished there. */
function alignAnimations(screen: Element, copy: Element, originals: Map<Element, Element>) {
  const originalAnimations = screen.getAnimations({ subtree: true }).map(describeAnimation)
  for (const animation of copy.getAnimations({ subtree: true })) {
    const { target, pseudoElement, name } = describeAnimation(animation)
    const original = target && originals.get(target)
    const originalAnimation = originalAnimations.find(other =>
      other.target === original && other.pseudoElement === pseudoElement && other.name === name)
    if (originalAnimation) animation.currentTime = originalAnimation.animation.currentTime
    else animation.cancel()
  }
}

function describeAnimation(animation: Animation) {
  const { target, pseudoElement } = animation.effect as KeyframeEffect
  return { animation, target, pseudoElement, name: animation instanceof CSSAnimation ? animation.animationName : null }
}

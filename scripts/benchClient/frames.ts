import type { Page } from 'playwright-core'

export interface Measurement {
  title: string
  durationMs: number
  maxMs: number
}

/** Duration of a frame at 120 Hz. */
const maxFrameMs = 8

/** Measures how long scripts and layout take in the slowest frame of an animation. */
export async function measureSlowestFrame(page: Page, title: string, animate: () => Promise<void>) {
  const browser = page.context().browser()
  if (!browser) throw new Error('The page has no browser.')
  await browser.startTracing(page, { categories: ['devtools.timeline'] })
  await animate()
  const { traceEvents } = JSON.parse(`${await browser.stopTracing()}`) as { traceEvents: TraceEvent[] }
  return { title: `${title}, the slowest frame`, durationMs: Math.max(...workPerFrameMs(traceEvents)), maxMs: maxFrameMs }
}

/** An event in Chromium's trace of a page. */
interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** Start, in microseconds. */
  ts: number
  dur?: number
  /** CPU time, which doesn't include other programs. */
  tdur?: number
}

const scriptAndLayout = new Set([
  'EventDispatch', 'FireAnimationFrame', 'FunctionCall', 'RunMicrotasks', 'TimerFire', 'UpdateLayoutTree', 'Layout',
])

/** Returns how long scripts and layout took in each frame that had any. */
function workPerFrameMs(events: TraceEvent[]): number[] {
  const framesMs: number[] = []
  let workMicroseconds = 0
  let outerEventEnd = 0
  for (const { name, ts: start, dur: duration = 0, tdur: cpuTime = duration } of findMainThreadEvents(events)) {
    const endsFrame = name === 'Layerize'
    const isNested = start < outerEventEnd
    if (endsFrame) {
      if (workMicroseconds > 0) framesMs.push(workMicroseconds / 1000)
      workMicroseconds = 0
    } else if (scriptAndLayout.has(name) && !isNested) {
      workMicroseconds += cpuTime
      outerEventEnd = start + duration
    }
  }
  return framesMs
}

function findMainThreadEvents(events: TraceEvent[]): TraceEvent[] {
  const animationFrame = events.find(({ name }) => name === 'FireAnimationFrame')
  return events
    .filter(({ pid, tid }) => pid === animationFrame?.pid && tid === animationFrame.tid)
    .sort((a, b) => a.ts - b.ts)
}

import type { Browser, Page } from 'playwright-core'

export interface Measurement {
  what: string
  milliseconds: number
  allowed: number
}

/** Milliseconds per frame at 120 Hz. */
const allowed = 8

/** Measures how long scripts and layout take in the slowest frame of an animation. */
export async function measureSlowestFrame(
  what: string, browser: Browser, page: Page, move: () => Promise<unknown>,
): Promise<Measurement> {
  await browser.startTracing(page, { categories: ['devtools.timeline'] })
  await move()
  const { traceEvents } = JSON.parse(`${await browser.stopTracing()}`) as { traceEvents: TraceEvent[] }
  return { what: `${what}, the slowest frame`, milliseconds: Math.max(...workPerFrame(traceEvents)), allowed }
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

/** Returns the milliseconds of scripts and layout in each frame that had any. */
function workPerFrame(events: TraceEvent[]): number[] {
  const frame = events.find(({ name }) => name === 'FireAnimationFrame')
  const onMainThread = events
    .filter(({ pid, tid }) => pid === frame?.pid && tid === frame.tid)
    .sort((a, b) => a.ts - b.ts)
  const frames: number[] = []
  let work = 0
  let countedUntil = 0
  for (const { name, ts, dur = 0, tdur = dur } of onMainThread) {
    if (name === 'Layerize') {
      // The frame is drawn.
      if (work > 0) frames.push(work / 1000)
      work = 0
    } else if (scriptAndLayout.has(name) && ts >= countedUntil) {
      // Nested events are part of the outer event.
      work += tdur
      countedUntil = ts + dur
    }
  }
  return frames
}

import type { Browser, Page } from 'playwright-core'

export interface Measurement {
  what: string
  milliseconds: number
  allowed: number
}

/** More than this, and a quick screen misses the frame. */
const allowed = 8

/** How much script and layout the slowest frame has while something moves. */
export async function measureSlowestFrame(
  what: string, browser: Browser, page: Page, move: () => Promise<unknown>,
): Promise<Measurement> {
  await browser.startTracing(page, { categories: ['devtools.timeline'] })
  await move()
  const { traceEvents } = JSON.parse(`${await browser.stopTracing()}`) as { traceEvents: TraceEvent[] }
  return { what: `${what}, the slowest frame`, milliseconds: Math.max(...workPerFrame(traceEvents)), allowed }
}

/** What Chromium notes while it traces a page. */
interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** When it began, in microseconds. */
  ts: number
  dur?: number
  /** Time on the processor: what other programs take doesn't count. */
  tdur?: number
}

const scriptAndLayout = new Set([
  'EventDispatch', 'FireAnimationFrame', 'FunctionCall', 'RunMicrotasks', 'TimerFire', 'UpdateLayoutTree', 'Layout',
])

/** The milliseconds of script and layout in every frame that had some. */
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
      // What happens inside of another event is part of it.
      work += tdur
      countedUntil = ts + dur
    }
  }
  return frames
}

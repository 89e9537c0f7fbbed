/** What Chromium notes while it traces a page. */
export interface TraceEvent {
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
export function workPerFrame(events: TraceEvent[]): number[] {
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

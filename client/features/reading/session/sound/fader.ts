const curvePoints = 32

/** Returns the gain during a fade, at a progress from 0 to 1. Its curve keeps the volume of a cross-fade constant. */
function gainAt(from: number, to: number, progress: number): number {
  const angle = Math.min(1, Math.max(0, progress)) * Math.PI / 2
  return to > from ? from + (to - from) * Math.sin(angle) : to + (from - to) * Math.cos(angle)
}

/** Creates a gain that changes only gradually, since a jump would be heard as a click. */
export function createFader(context: AudioContext, gain: number, output: AudioNode) {
  const node = context.createGain()
  node.gain.value = gain
  node.connect(output)
  let lastFade = { from: gain, to: gain, startedAt: 0, seconds: 1 }

  function fadeTo(to: number, seconds: number) {
    const startedAt = context.currentTime
    // Some browsers don't report the gain during a fade, so calculate it.
    const from = gainAt(lastFade.from, lastFade.to, (startedAt - lastFade.startedAt) / lastFade.seconds)
    lastFade = { from, to, startedAt, seconds }
    const curve = Float32Array.from({ length: curvePoints }, (_, i) => gainAt(from, to, i / (curvePoints - 1)))
    node.gain.cancelScheduledValues(0)
    node.gain.setValueCurveAtTime(curve, startedAt, seconds)
  }

  return { node, fadeTo }
}

export type Fader = ReturnType<typeof createFader>

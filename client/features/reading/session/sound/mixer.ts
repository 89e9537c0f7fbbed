/*
 * Plays looping sounds through the Web Audio API, each with a source and a fader of its own that
 * feed one master fader, which muting controls. A choice is fetched, decoded and then faded in
 * while the previous voice fades out. Each `play` and `close` registers with `startCall`, so a
 * load that ends after a later call changes nothing. The context is suspended or closed only once
 * the fade-out is over.
 */
import { latestOnly } from '@/core/latest'
import { createFader, type Fader } from './fader'
import { soundLoop, soundUrl, type AmbientSound, type SoundPlayer } from './sounds'

const fadeInSeconds = 1.5
const crossFadeSeconds = 1
const fadeOutSeconds = 0.6
const stopDelaySeconds = 0.05

/** Time after which a fade-out has ended. */
const silentAfterMs = 700

declare global {
  interface Navigator {
    /** Supported only by Safari. */
    audioSession?: { type: string }
  }
}

interface Voice {
  source: AudioBufferSourceNode
  fader: Fader
}

/** Plays sounds in seamless loops, with a cross-fade from one to the next. */
export function createMixer(): SoundPlayer {
  // Keeps promises instead of bytes, so that choosing a sound again during its download shares the
  // request.
  const files = new Map<AmbientSound, Promise<ArrayBuffer>>()
  const startCall = latestOnly()
  let output: { context: AudioContext, master: Fader } | null = null
  let voice: Voice | null = null
  // Kept apart from `output`, since the reader may mute before a context exists.
  let muted = false

  /** Creates the audio context on the first call, which must follow a tap: browsers allow no sound before one. */
  function openOutput() {
    if (!output) {
      const context = new AudioContext()
      output = { context, master: createFader(context, muted ? 0 : 1, context.destination) }
    }
    // With this setting, a phone in silent mode plays the sound, too.
    if (navigator.audioSession) navigator.audioSession.type = 'playback'
    output.context.resume().catch(() => {})
    return output
  }

  function loadSound(sound: AmbientSound): Promise<ArrayBuffer> {
    const loadedFile = files.get(sound)
    if (loadedFile) return loadedFile
    const file = fetchSound(sound)
    files.set(sound, file)
    // Forgets a failed download, so that the next choice fetches it again. The caller still gets
    // the rejection through `file`.
    file.catch(() => files.delete(sound))
    return file
  }

  function fadeOut(seconds: number) {
    if (!output || !voice) return
    voice.fader.fadeTo(0, seconds)
    // The stop is scheduled on the context's clock: a 1-second fade that begins at 10 s stops the
    // source at 11.05 s.
    voice.source.stop(output.context.currentTime + seconds + stopDelaySeconds)
    voice = null
  }

  return {
    async play(choice) {
      const isNewest = startCall()
      if (choice === 'off') {
        fadeOut(fadeOutSeconds)
        // Suspending also halts the fade, so wait 700 ms, which covers the 600 ms fade and the 50
        // ms stop delay. A sound chosen meanwhile keeps the context running.
        setTimeout(() => { if (isNewest()) void output?.context.suspend() }, silentAfterMs)
        return
      }
      if (!('AudioContext' in window)) return

      // Runs before the first `await`, so that the context is still created within the tap.
      const { context, master } = openOutput()
      try {
        // Decoding empties the buffer, so pass a copy.
        const buffer = await context.decodeAudioData((await loadSound(choice)).slice(0))
        if (!isNewest()) return
        // Read `voice` before `fadeOut` clears it.
        const seconds = voice ? crossFadeSeconds : fadeInSeconds
        fadeOut(seconds)
        voice = startVoice(context, buffer, master.node)
        voice.fader.fadeTo(1, seconds)
      } catch (error) {
        if (!isNewest()) return
        fadeOut(fadeOutSeconds)
        throw error
      }
    },

    mute(isMuted) {
      muted = isMuted
      output?.master.fadeTo(muted ? 0 : 1, fadeOutSeconds)
    },

    close() {
      startCall()
      fadeOut(fadeOutSeconds)
      const closedOutput = output
      output = null
      setTimeout(() => { void closedOutput?.context.close() }, silentAfterMs)
    },
  }
}

function startVoice(context: AudioContext, buffer: AudioBuffer, destination: AudioNode): Voice {
  const fader = createFader(context, 0, destination)
  const source = new AudioBufferSourceNode(context, {
    buffer, loop: true, loopStart: soundLoop.start, loopEnd: soundLoop.end,
  })
  source.connect(fader.node)
  // Starts at a random point of the loop: a random value of 0.5 gives 0.1 + 0.5 × 64 = 32.1 s.
  source.start(0, soundLoop.start + Math.random() * (soundLoop.end - soundLoop.start))
  return { source, fader }
}

async function fetchSound(sound: AmbientSound): Promise<ArrayBuffer> {
  const response = await fetch(soundUrl(sound))
  if (!response.ok) throw new Error(`${soundUrl(sound)} was answered with ${response.status}`)
  return response.arrayBuffer()
}

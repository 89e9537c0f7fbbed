import { latestOnly } from '@/core/latest'
import { createFader, type Fader } from './fader'
import { soundLoop, soundUrl, type AmbientSound, type SoundPlayer } from './sounds'

// In seconds.
const fadeIn = 1.5
const crossFade = 1
const fadeOut = 0.6
const afterFade = 0.05

/** When nothing is heard any more, in milliseconds. */
const silentAfter = 700

declare global {
  interface Navigator {
    /** Only Safari has it. */
    audioSession?: { type: string }
  }
}

interface Voice {
  source: AudioBufferSourceNode
  fader: Fader
}

/** Plays sounds that go round without a seam and melt into one another. */
export function createMixer(): SoundPlayer {
  const files = new Map<AmbientSound, Promise<ArrayBuffer>>()
  const startCall = latestOnly()
  let desk: { context: AudioContext, master: Fader } | null = null
  let voice: Voice | null = null
  let muted = false

  /** Only now, in answer to a press: before one, browsers allow no sound. */
  function openDesk() {
    if (!desk) {
      const context = new AudioContext()
      desk = { context, master: createFader(context, muted ? 0 : 1, context.destination) }
    }
    // A silenced phone then plays it all the same.
    if (navigator.audioSession) navigator.audioSession.type = 'playback'
    desk.context.resume().catch(() => {})
    return desk
  }

  function load(sound: AmbientSound): Promise<ArrayBuffer> {
    const known = files.get(sound)
    if (known) return known
    const file = fetchSound(sound)
    files.set(sound, file)
    file.catch(() => files.delete(sound))
    return file
  }

  function silence(seconds: number) {
    if (!desk || !voice) return
    voice.fader.fadeTo(0, seconds)
    voice.source.stop(desk.context.currentTime + seconds + afterFade)
    voice = null
  }

  return {
    async play(choice) {
      const isNewest = startCall()
      if (choice === 'off') {
        silence(fadeOut)
        setTimeout(() => { if (isNewest()) void desk?.context.suspend() }, silentAfter)
        return
      }
      if (!('AudioContext' in window)) return

      const { context, master } = openDesk()
      try {
        // Decoding uses the bytes up.
        const buffer = await context.decodeAudioData((await load(choice)).slice(0))
        if (!isNewest()) return
        const seconds = voice ? crossFade : fadeIn
        silence(seconds)
        voice = startVoice(context, buffer, master.node)
        voice.fader.fadeTo(1, seconds)
      } catch (error) {
        if (!isNewest()) return
        silence(fadeOut)
        throw error
      }
    },

    mute(wanted) {
      muted = wanted
      desk?.master.fadeTo(muted ? 0 : 1, fadeOut)
    },

    close() {
      startCall()
      silence(fadeOut)
      const leaving = desk
      desk = null
      setTimeout(() => { void leaving?.context.close() }, silentAfter)
    },
  }
}

function startVoice(context: AudioContext, buffer: AudioBuffer, output: AudioNode): Voice {
  const fader = createFader(context, 0, output)
  const source = new AudioBufferSourceNode(context, {
    buffer, loop: true, loopStart: soundLoop.start, loopEnd: soundLoop.end,
  })
  source.connect(fader.node)
  source.start(0, soundLoop.start + Math.random() * (soundLoop.end - soundLoop.start))
  return { source, fader }
}

async function fetchSound(sound: AmbientSound): Promise<ArrayBuffer> {
  const response = await fetch(soundUrl(sound))
  if (!response.ok) throw new Error(`${soundUrl(sound)} was answered with ${response.status}`)
  return response.arrayBuffer()
}

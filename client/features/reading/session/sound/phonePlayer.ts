import { latestOnly } from '@/core/latest'
import { soundLoop, soundUrl, type SoundPlayer } from './sounds'

/** Latest position in the file at which a sound starts. */
const maxStartSeconds = 57.6

/** Plays sounds with a media element: on an iPhone in silent mode, the app's web view plays nothing else. */
export function createPhonePlayer(): SoundPlayer {
  const startCall = latestOnly()
  const audio = new Audio()
  audio.loop = true
  audio.setAttribute('playsinline', '')

  return {
    async play(choice) {
      const isNewest = startCall()
      if (choice === 'off') return audio.pause()

      audio.src = soundUrl(choice)
      audio.addEventListener('loadedmetadata', () => {
        audio.currentTime = soundLoop.start + Math.random() * maxStartSeconds
      }, { once: true })
      // `play()` also rejects if the next sound has replaced this one. That isn't an error.
      await audio.play().catch(error => { if (isNewest()) throw error })
    },

    mute(muted) { audio.muted = muted },

    close() {
      startCall() // Ignores the error of a sound that is still loading.
      audio.pause()
      audio.removeAttribute('src')
      audio.load()
    },
  }
}

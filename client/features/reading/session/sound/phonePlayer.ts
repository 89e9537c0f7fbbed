import { latestOnly } from '@/core/latest'
import { soundLoop, soundUrl, type SoundPlayer } from './sounds'

/** How far into the file it may begin, in seconds. */
const maxStartSeconds = 57.6

/** In the web view of an iPhone only a media element plays on while the phone is silenced. */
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
      // A sound that has made room for the next one counts as refused, too.
      await audio.play().catch(error => { if (isNewest()) throw error })
    },

    mute(muted) { audio.muted = muted },

    close() {
      startCall()
      audio.pause()
      audio.removeAttribute('src')
      audio.load()
    },
  }
}

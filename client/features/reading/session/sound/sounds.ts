import type { MessageKey } from '@/i18n'

export const ambientSounds = ['rain', 'fire', 'forest', 'rainforest'] as const
export type AmbientSound = typeof ambientSounds[number]
export type SoundChoice = AmbientSound | 'off'

export const soundLabels: Record<SoundChoice, MessageKey> = {
  off: 'session.soundOff',
  rain: 'session.soundRain',
  fire: 'session.soundFire',
  forest: 'session.soundForest',
  rainforest: 'session.soundRainforest',
}

export const soundUrl = (sound: AmbientSound) => `/sounds/${sound}.m4a`

/** The part of each file that loops, in seconds. The file ends as it begins, so that the transition can't be heard. */
export const soundLoop = { start: 0.1, end: 64.1 }

export interface SoundPlayer {
  /** Plays only the latest choice, and rejects only if that one fails. */
  play: (choice: SoundChoice) => Promise<void>
  mute: (muted: boolean) => void
  close: () => void
}

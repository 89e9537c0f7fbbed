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

/** Seconds in each file. Its end is a copy of its beginning, so that nobody hears it go round between these two. */
export const soundLoop = { start: 0.1, end: 64.1 }

export interface SoundPlayer {
  /** Only the latest choice is heard, and only its failure is thrown. */
  play: (choice: SoundChoice) => Promise<void>
  mute: (muted: boolean) => void
  close: () => void
}

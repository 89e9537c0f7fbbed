/*
 * Connects a sound player, which depends on the platform, to the choice and mute state that a page
 * can show, and closes it with the page's scope.
 */
import { onScopeDispose, ref } from 'vue'
import { platformName } from '@/core/platform'
import { useUiStore } from '@/stores/ui'
import { createMixer } from './mixer'
import { createPhonePlayer } from './phonePlayer'
import type { SoundChoice } from './sounds'

/** Plays ambient sounds until the reader leaves the page. */
export function useAmbientSound() {
  const ui = useUiStore()
  const player = platformName() === 'ios' ? createPhonePlayer() : createMixer()
  const ambient = ref<SoundChoice>('off')
  const muted = ref(false)

  async function play(choice: SoundChoice) {
    ambient.value = choice
    try {
      await player.play(choice)
    } catch {
      // The player rejects only for the latest choice, so this doesn't reset a newer one.
      ambient.value = 'off'
      ui.toast('session.soundFailed')
    }
  }

  function toggleMute() {
    muted.value = !muted.value
    player.mute(muted.value)
  }

  onScopeDispose(player.close)

  return { ambient, muted, play, toggleMute }
}

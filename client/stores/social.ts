import { defineStore } from 'pinia'
import { ref } from 'vue'
import { readerChanged } from './channel'

/** Friends, and what they ask of the reader. */
export const useSocialStore = defineStore('social', () => {
  /** How many invitations are open. */
  const invites = ref(0)

  readerChanged.on(() => { invites.value = 0 })

  return { invites }
})

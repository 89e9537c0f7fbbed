import { computed } from 'vue'
import type { Id } from '@contract/records'
import { useAuthStore } from '@/stores/auth'
import { useOutgoingMessagesStore } from '@/stores/outgoingMessages'
import { useSocialStore } from '@/stores/social'

/** Draft of a message in a conversation. */
export function useMessageDraft(readId: Id, topic: () => number) {
  const auth = useAuthStore()
  const social = useSocialStore()
  const outgoing = useOutgoingMessagesStore()
  const conversation = () => ({ readId, topic: topic() })

  const draft = computed({
    get: () => outgoing.draftOf(conversation()),
    set: text => outgoing.setDraft(conversation(), text),
  })

  /** Returns whether the server saved the message. If not, its text is put back into the field. */
  async function send(text: string): Promise<boolean> {
    const { id = '', username = '', displayName = '', avatarUrl = null } = auth.me ?? {}
    const author = { id, username, displayName, avatarUrl }
    try {
      await outgoing.send(conversation(), text, author)
      return true
    } catch (error) {
      social.error(error)
      return false
    }
  }

  return { draft, send }
}

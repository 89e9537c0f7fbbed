/*
 * Links the conversation of a shared read to the route: the query selects the topic that is shown,
 * while new messages belong to the reader's own chapter. After sending, the page of the thread
 * opens.
 */
import { computed } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { Id } from '@contract/records'
import { useScreenFlags } from '@/components/composables/useScreenFlags'
import { useTranslate } from '@/i18n'
import { composerPlaceholder } from '../chat/talkTexts'
import { topicFromQuery } from '../chat/topicFromQuery'
import { useMessageDraft } from '../chat/useMessageDraft'
import type { useSharedRead } from './useSharedRead'

/** Conversation of a read. On wide screens it is shown beside the page of the read. */
export function useReadTalk(id: Id, { read, joined, failed }: ReturnType<typeof useSharedRead>) {
  const { t } = useTranslate()
  const { wide } = useScreenFlags()
  const route = useRoute()
  const router = useRouter()
  // Copied once during setup, because the route changes on navigation. Comparing the two later
  // tells whether this page is still open.
  const { path } = route

  /** Also true while the read is loading, to reserve the space. */
  const isThreadBeside = computed(() => wide.value && (read.value ? joined.value : !failed.value))
  const topic = computed(() => topicFromQuery(route.query))
  const showTopic = (chosen: number) => { if (route.path === path) void router.replace({ query: { topic: chosen } }) }

  // Falls back to topic 0 while the read is not loaded.
  const ownTopic = () => read.value?.myChapter ?? 0
  const prompt = computed(() => composerPlaceholder(t, 'buddy', ownTopic()))
  const { draft, send } = useMessageDraft(id, ownTopic)
  async function sendAndOpenThread(text: string) {
    // Read before the await, since a live update may change the chapter while the message is being
    // sent.
    const chapter = ownTopic()
    if (await send(text) && route.path === path) await router.push(`${path}/chat?topic=${chapter}`)
  }

  return { isThreadBeside, topic, showTopic, prompt, draft, sendAndOpenThread }
}

import { computed } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { Id } from '@contract/records'
import { useScreenFlags } from '@/components/composables/useScreenFlags'
import { useTranslate } from '@/i18n'
import { composerPlaceholder } from '../chat/talkTexts'
import { topicFromQuery } from '../chat/topicFromQuery'
import { useMessageDraft } from '../chat/useMessageDraft'
import type { useSharedRead } from './useSharedRead'

/** Conversation of a shared read. Wide screens show it beside the page of the shared read. */
export function useReadThread(readId: Id, { read, joined, failed }: ReturnType<typeof useSharedRead>) {
  const { t } = useTranslate()
  const { wide } = useScreenFlags()
  const route = useRoute()
  const router = useRouter()
  const readPath = route.path
  const isPageOpen = () => route.path === readPath

  const isThreadBesidePage = computed(() => {
    const mayHaveThread = read.value ? joined.value : !failed.value // Reserve the space while loading.
    return wide.value && mayHaveThread
  })
  const topic = computed(() => topicFromQuery(route.query))
  function showTopic(newTopic: number) {
    if (isPageOpen()) void router.replace({ query: { topic: newTopic } })
  }

  /** Messages written on this page go to the conversation about the reader's chapter, whichever is shown. */
  const draftTopic = () => read.value?.myChapter ?? 0
  const placeholder = computed(() => composerPlaceholder(t, 'buddy', draftTopic()))
  const { draft, send } = useMessageDraft(readId, draftTopic)

  async function sendAndOpenThread(text: string) {
    const sentTopic = draftTopic()
    const isSent = await send(text)
    if (isSent && isPageOpen()) await router.push(`${readPath}/chat?topic=${sentTopic}`)
  }

  return { isThreadBesidePage, topic, showTopic, placeholder, draft, sendAndOpenThread }
}

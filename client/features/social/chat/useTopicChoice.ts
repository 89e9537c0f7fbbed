import { computed, ref, watch } from 'vue'
import type { GroupRead, Id, TalkTopic } from '@contract/records'
import { useSharedReadsStore } from '@/stores/sharedReads'
import { useSocialStore } from '@/stores/social'

/** The conversation that isn't about a part of the book. */
const generalTopic = 0

interface TopicChoice {
  readId: Id
  /** Topic that the page asks for. Null follows the reader's chapter. */
  requestedTopic: () => number | null
  /** Whether to show the general conversation if no other is open, because the page has no switch between them. */
  fallBackToGeneral?: boolean
  /** Called with the topic that is shown. */
  onChange: (topic: number) => void
}

/** Topic shown from a read. Null means that none about a part of the book is open yet. */
export function useTopicChoice({ readId, requestedTopic, fallBackToGeneral, onChange }: TopicChoice) {
  const groupReads = useSharedReadsStore()
  const social = useSocialStore()
  const read = computed(() => groupReads.reads[readId])
  /** Undefined until the open topics are known. */
  const topic = ref<number | null>()
  const topicOrGeneral = () => topic.value ?? generalTopic

  async function chooseFirstTopic() {
    const loading = groupReads.load(readId).catch(social.error)
    const topicAtStart = requestedTopic()
    const isCacheEnough = read.value && topicAtStart !== null && isOpen(read.value, topicAtStart)
    if (!isCacheEnough) await loading
    showTopic(requestedTopic()) // The reader may have chosen another one since.
  }

  /** Shows a topic if it is open. Null shows the one that fits the reader's progress. */
  function showTopic(wantedTopic: number | null) {
    topic.value = findOpenTopic(read.value, wantedTopic) ?? (fallBackToGeneral ? generalTopic : null)
    if (topicOrGeneral() !== wantedTopic) onChange(topicOrGeneral())
  }

  // The topic can close again if the reader corrects their position in the book.
  watch(() => !!topic.value && isLocked(read.value, topic.value), isClosed => {
    if (isClosed) showTopic(topic.value ?? null)
  })

  function select(selectedTopic: number) {
    if (selectedTopic === topic.value || isLocked(read.value, selectedTopic)) return
    topic.value = selectedTopic
    onChange(selectedTopic)
  }

  /** Switch between the general conversation and those about parts of the book. */
  const isAboutPart = computed({
    get() {
      const currentTopic = topic.value === undefined ? requestedTopic() : topic.value
      return currentTopic !== generalTopic
    },
    set(showsParts) {
      if (!showsParts) return select(generalTopic)
      const reachedTopic = read.value ? lastReachedTopic(read.value) : null
      if (reachedTopic === null) topic.value = null
      else select(reachedTopic)
    },
  })

  watch(requestedTopic, newTopic => {
    const isReady = topic.value !== undefined
    if (isReady && newTopic !== null && newTopic !== topicOrGeneral()) select(newTopic)
  })

  return { read, topic, isAboutPart, chooseFirstTopic, select }
}

const findTopic = (read: GroupRead | undefined, topic: number) => read?.topics.find(entry => entry.topic === topic)
const isOpen = (read: GroupRead | undefined, topic: number) => topic === generalTopic || !!findTopic(read, topic)?.open
const isLocked = (read: GroupRead | undefined, topic: number) => findTopic(read, topic)?.open === false

function findOpenTopic(read: GroupRead | undefined, wantedTopic: number | null): number | null {
  if (wantedTopic !== null) return isOpen(read, wantedTopic) ? wantedTopic : null
  return read?.topics.length ? lastReachedTopic(read) : generalTopic
}

/**
 * Topic of the last part that the reader has reached. Later ones can also be open, for example without a lock, but
 * they may reveal the end of the book.
 */
function lastReachedTopic({ card, myChapter, topics }: GroupRead): number | null {
  const openTopics = topics.filter(({ open }) => open)
  const chapterOf = ({ topic, unlockChapter }: TalkTopic) => card.kind === 'buddy' ? topic : unlockChapter ?? 0
  const reachedTopic = openTopics.findLast(topic => chapterOf(topic) <= myChapter) ?? openTopics[0]
  return reachedTopic?.topic ?? null
}

import { computed, ref, watch } from 'vue'
import type { GroupRead, Id, TalkTopic } from '@contract/records'
import { useSharedReadsStore } from '@/stores/sharedReads'
import { useSocialStore } from '@/stores/social'

/** The conversation that isn't about a part of the book. */
const generalTopic = 0
/** Value instead of a topic if the requested conversation, or each one about a part of the book, is locked. */
const noOpenPart = null

interface TopicChoice {
  readId: Id
  /** Topic that the page has requested. Null follows the reader's chapter. */
  requestedTopic: () => number | null
  /** Whether to show the general conversation instead of none. Set it if the thread has no button that opens it. */
  fallBackToGeneral?: boolean
  onChange: (topic: number) => void
}

/** Topic that is shown from a shared read, and the means to change it. */
export function useTopicChoice({ readId, requestedTopic, fallBackToGeneral, onChange }: TopicChoice) {
  const groupReads = useSharedReadsStore()
  const social = useSocialStore()
  const read = computed(() => groupReads.reads[readId])
  /** Undefined until the first topic has been chosen. */
  const topic = ref<number | typeof noOpenPart>()
  /** Topic for the page's URL, which can't contain `noOpenPart`. */
  const topicForPage = () => topic.value ?? generalTopic

  async function chooseFirstTopic() {
    const loading = groupReads.load(readId).catch(social.error)
    const topicAtStart = requestedTopic()
    const isOpenInCache = read.value && topicAtStart !== null && isOpen(read.value, topicAtStart)
    if (!isOpenInCache) await loading
    showTopicOrFallback(requestedTopic()) // The reader may have chosen another topic since.
  }

  /** Shows a topic if it is open. Null shows the topic that fits the reader's progress. */
  function showTopicOrFallback(wantedTopic: number | null) {
    const fallback = fallBackToGeneral ? generalTopic : noOpenPart
    topic.value = findOpenTopic(read.value, wantedTopic) ?? fallback
    if (topicForPage() !== wantedTopic) onChange(topicForPage())
  }

  // The topic can close again if the reader corrects their position in the book.
  const isShownPartLocked = () => !!topic.value && isLocked(read.value, topic.value)
  watch(isShownPartLocked, isNowLocked => {
    if (isNowLocked) showTopicOrFallback(topic.value ?? null)
  })

  function select(selectedTopic: number) {
    if (selectedTopic === topic.value || isLocked(read.value, selectedTopic)) return
    topic.value = selectedTopic
    onChange(selectedTopic)
  }

  function selectReachedPart() {
    const reachedTopic = read.value ? lastReachedTopic(read.value) : noOpenPart
    if (reachedTopic === noOpenPart) topic.value = noOpenPart
    else select(reachedTopic)
  }

  const isLoaded = () => topic.value !== undefined
  /** Switch between the general conversation and those about parts of the book. */
  const isAboutPart = computed({
    get: () => (isLoaded() ? topic.value : requestedTopic()) !== generalTopic,
    set(showsParts) {
      if (showsParts) selectReachedPart()
      else select(generalTopic)
    },
  })

  watch(requestedTopic, newTopic => {
    if (isLoaded() && newTopic !== null && newTopic !== topicForPage()) select(newTopic)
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

/** Topic of the last part that the reader has reached. Later topics can be open, too, but may reveal the end. */
function lastReachedTopic({ card, myChapter, topics }: GroupRead): number | typeof noOpenPart {
  const openTopics = topics.filter(({ open }) => open)
  const chapterOf = ({ topic, unlockChapter }: TalkTopic) => card.kind === 'buddy' ? topic : unlockChapter ?? 0
  const reachedTopic = openTopics.findLast(topic => chapterOf(topic) <= myChapter) ?? openTopics[0]
  return reachedTopic?.topic ?? noOpenPart
}

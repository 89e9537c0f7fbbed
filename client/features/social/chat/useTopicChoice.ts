import { computed, ref, watch } from 'vue'
import type { GroupRead, Id, TalkTopic } from '@contract/records'
import { useSharedReadsStore } from '@/stores/sharedReads'
import { useSocialStore } from '@/stores/social'

interface TopicChoice {
  readId: Id
  /** Topic that the page asks for. Null follows the reader's chapter. */
  requestedTopic: () => number | null
  /** Whether to show the general conversation if no other is open, because the page has no switch between them. */
  fallBackToGeneral?: boolean
  /** Called with the topic that is shown. */
  onChange: (topic: number) => void
}

/** Topic shown from a read. 0 is the general one. Null means that none about a part of the book is open yet. */
export function useTopicChoice({ readId, requestedTopic, fallBackToGeneral, onChange }: TopicChoice) {
  const groupReads = useSharedReadsStore()
  const social = useSocialStore()
  const read = computed(() => groupReads.reads[readId])
  /** Undefined until the open topics are known. */
  const topic = ref<number | null>()

  const known = (topic: number) => read.value?.topics.find(entry => entry.topic === topic)
  const isOpen = (topic: number) => topic === 0 || !!known(topic)?.open

  async function chooseFirstTopic() {
    const loading = groupReads.load(readId).catch(social.error)
    // Cached data is enough if it has the requested topic open.
    let wantedTopic = requestedTopic()
    if (!read.value || wantedTopic === null || !isOpen(wantedTopic)) await loading
    wantedTopic = requestedTopic() // The reader may have chosen another one since.
    showTopic(wantedTopic)
  }

  function showTopic(wanted: number | null) {
    topic.value = firstTopic(wanted) ?? (fallBackToGeneral ? 0 : null)
    if ((topic.value ?? 0) !== wanted) onChange(topic.value ?? 0)
  }

  // The topic can close again if the reader corrects their position in the book.
  watch(() => !!topic.value && known(topic.value)?.open === false, isClosed => {
    if (isClosed) showTopic(topic.value ?? null)
  })

  function firstTopic(wanted: number | null): number | null {
    if (wanted !== null) return isOpen(wanted) ? wanted : null
    return read.value?.topics.length ? ownTopic(read.value) : 0
  }

  function select(chosen: number) {
    if (chosen === topic.value || known(chosen)?.open === false) return
    topic.value = chosen
    onChange(chosen)
  }

  /** Switch between the general conversation and those about parts of the book. */
  const isAboutPart = computed({
    get: () => (topic.value === undefined ? requestedTopic() : topic.value) !== 0,
    set(wanted) {
      if (!wanted) return select(0)
      const own = read.value ? ownTopic(read.value) : null
      if (own === null) topic.value = null
      else select(own)
    },
  })

  watch(requestedTopic, wanted => {
    if (topic.value !== undefined && wanted !== null && wanted !== (topic.value ?? 0)) select(wanted)
  })

  return { read, topic, isAboutPart, begin: chooseFirstTopic, select }
}

/**
 * Topic of the last part that the reader has reached. Later ones can also be open, for example without a lock, but
 * they may reveal the end of the book.
 */
function ownTopic({ card, myChapter, topics }: GroupRead): number | null {
  const open = topics.filter(topic => topic.open)
  const opensAt = ({ topic, unlockChapter }: TalkTopic) => card.kind === 'buddy' ? topic : unlockChapter ?? 0
  return (open.findLast(topic => opensAt(topic) <= myChapter) ?? open[0])?.topic ?? null
}

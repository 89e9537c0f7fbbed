import { computed, ref, watch } from 'vue'
import type { GroupRead, Id, TalkTopic } from '@contract/records'
import { useSharedReadsStore } from '@/stores/sharedReads'
import { useSocialStore } from '@/stores/social'

interface TopicChoice {
  readId: Id
  /** The conversation that is asked for; null leaves it to the reader's chapter. */
  requestedTopic: () => number | null
  /** Nothing here leads from one kind of conversation to the other: where none is open, the general one is. */
  fallBackToGeneral?: boolean
  /** Whoever asks hears which one it has become. */
  onChange: (topic: number) => void
}

/** Which conversation of a read is shown: 0 is the general one; null none yet of those about a part of the book. */
export function useTopicChoice({ readId, requestedTopic, fallBackToGeneral, onChange }: TopicChoice) {
  const groupReads = useSharedReadsStore()
  const social = useSocialStore()
  const read = computed(() => groupReads.reads[readId])
  /** Undefined until the read tells which ones are open. */
  const topic = ref<number | null>()

  const known = (topic: number) => read.value?.topics.find(entry => entry.topic === topic)
  const isOpen = (topic: number) => topic === 0 || !!known(topic)?.open

  async function begin() {
    const loading = groupReads.load(readId).catch(social.error)
    // What is known from before says enough, unless it keeps closed what is asked for.
    let wanted = requestedTopic()
    if (!read.value || wanted === null || !isOpen(wanted)) await loading
    wanted = requestedTopic() // The reader may have chosen another one meanwhile.
    settle(wanted)
  }

  function settle(wanted: number | null) {
    topic.value = firstTopic(wanted) ?? (fallBackToGeneral ? 0 : null)
    if ((topic.value ?? 0) !== wanted) onChange(topic.value ?? 0)
  }

  // A reader who puts a page right may stand before what is shown.
  watch(() => !!topic.value && known(topic.value)?.open === false, isClosed => {
    if (isClosed) settle(topic.value ?? null)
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

  /** From the general conversation to those about parts of the book, or back. */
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

  return { read, topic, isAboutPart, begin, select }
}

/**
 * The part of the book that the reader has come to last. Later ones may be open, too, to whoever knows the book from
 * before or in a read without a lock: nobody who has just begun lands among words about the end.
 */
function ownTopic({ card, myChapter, topics }: GroupRead): number | null {
  const open = topics.filter(topic => topic.open)
  const opensAt = ({ topic, unlockChapter }: TalkTopic) => card.kind === 'buddy' ? topic : unlockChapter ?? 0
  return (open.findLast(topic => opensAt(topic) <= myChapter) ?? open[0])?.topic ?? null
}

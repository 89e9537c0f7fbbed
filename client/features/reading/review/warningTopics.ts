import { warningTopics, type WarningTopic } from '@contract/keys'

const commonTopicCount = 4

/** Returns the topics that other readers name most, filled up from the list of all topics. */
export function firstTopics(common: readonly WarningTopic[] = []): WarningTopic[] {
  const knownTopics = common.filter(topic => warningTopics.includes(topic))
  return [...new Set([...knownTopics, ...warningTopics])].slice(0, commonTopicCount)
}

export function findTopics(search: string, labelOf: (topic: WarningTopic) => string): WarningTopic[] {
  const searchText = search.trim().toLowerCase()
  return warningTopics.filter(topic => labelOf(topic).toLowerCase().includes(searchText))
}

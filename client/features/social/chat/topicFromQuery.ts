import { firstQueryValue, type RouteQuery } from '@/utils/browser/query'

/** The conversation that an address asks for; null when it names none. What is no number means the general one. */
export function topicFromQuery({ topic }: RouteQuery): number | null {
  if (topic === undefined) return null
  return Number(firstQueryValue(topic)) || 0
}

import { firstQueryValue, type RouteQuery } from '@/utils/browser/query'

/** Topic in the URL query, or null if there is none. An invalid topic means the general conversation. */
export function topicFromQuery({ topic }: RouteQuery): number | null {
  if (topic === undefined) return null
  return Number(firstQueryValue(topic)) || 0
}

import { firstQueryValue, type RouteQuery } from '@/utils/browser/query'

/** Topic in the query of an address, or null without one. An invalid topic means the general conversation. */
export function topicFromQuery({ topic }: RouteQuery): number | null {
  if (topic === undefined) return null
  return Number(firstQueryValue(topic)) || 0
}

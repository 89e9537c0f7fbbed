import type { Book } from '@contract/records'
import { useDiscoverStore } from '@/stores/discover'

/** What the button does that waves a tip away for good. */
export function useNotForMe() {
  const discover = useDiscoverStore()

  return ({ id }: Book, press: MouseEvent) => {
    // By the second press of two the next tip has moved up under the finger.
    if (press.detail < 2) void discover.dismiss(id, 'not_for_me')
  }
}

import { computed } from 'vue'
import type { WarningTopic } from '@contract/keys'
import type { Book } from '@contract/records'
import { useTranslate } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { loadWarningPrefsOnce, settingsSummary } from '@/stores/settingsSummary'
import { useUiStore } from '@/stores/ui'

/** What readers warn of, in words, and as far as this reader wants to be warned. */
export function useTopicWarnings() {
  const { t, te } = useTranslate()
  const ui = useUiStore()
  // Guests of a shared bookcase have none.
  if (useAuthStore().signedIn) loadWarningPrefsOnce()

  /** A newer server may know topics that this client has no words for. */
  function nameOf(topic: WarningTopic): string {
    const key = `book.topics.${topic}` as const
    return te(key) ? t(key) : topic
  }
  const namesOf = (topics: readonly WarningTopic[]) => topics.map(nameOf).join(', ')

  const alwaysShown = computed(() => settingsSummary.warnDisplay === 'always')

  /** What to say of a book that is found; null of most. */
  const searchWarning = ({ avoid }: Book) => avoid?.length && settingsSummary.markInSearch !== false
    ? t('book.warnedOf', { topics: namesOf(avoid) })
    : null

  /** What to say before a book is added. */
  const topicsToWarnOf = (book: Book | null) => settingsSummary.warnOnAdd === false ? [] : book?.avoid ?? []

  /** Says it afterwards, where one press has added the book. */
  function warnAfterAdding(book: Book) {
    const topics = topicsToWarnOf(book)
    if (topics.length) ui.toast('book.warnedOf', 'info', { topics: namesOf(topics) })
  }

  return { nameOf, alwaysShown, searchWarning, topicsToWarnOf, warnAfterAdding }
}

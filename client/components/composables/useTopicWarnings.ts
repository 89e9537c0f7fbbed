import { computed } from 'vue'
import type { WarningTopic } from '@contract/keys'
import type { Book } from '@contract/records'
import { useTranslate } from '@/i18n'
import { useAuthStore } from '@/stores/auth'
import { loadWarningPrefsOnce, settingsSummary } from '@/stores/settingsSummary'
import { useUiStore } from '@/stores/ui'

/** Texts of content warnings, according to the reader's settings. */
export function useTopicWarnings() {
  const { t, te } = useTranslate()
  const ui = useUiStore()
  // Guests have no warning settings.
  if (useAuthStore().signedIn) loadWarningPrefsOnce()

  /** Returns the name of a topic, or its key if a newer server has sent an unknown topic. */
  function nameOf(topic: WarningTopic): string {
    const key = `book.topics.${topic}` as const
    return te(key) ? t(key) : topic
  }
  const namesOf = (topics: readonly WarningTopic[]) => topics.map(nameOf).join(', ')

  const alwaysShown = computed(() => settingsSummary.warnDisplay === 'always')

  /** Warning for a search result, or null. */
  function searchResultWarning({ avoid: topics }: Book): string | null {
    const isDisabled = settingsSummary.markInSearch === false
    if (isDisabled || !topics?.length) return null
    return t('book.warnedOf', { topics: namesOf(topics) })
  }

  /** Topics to warn of before a book is added. */
  const topicsToWarnOf = (book: Book | null) => settingsSummary.warnOnAdd === false ? [] : book?.avoid ?? []

  /** Shows the warning after a one-tap add, which skips the usual dialog. */
  function warnAfterAdding(book: Book) {
    const topics = topicsToWarnOf(book)
    if (topics.length) ui.toast('book.warnedOf', 'info', { topics: namesOf(topics) })
  }

  return { nameOf, alwaysShown, searchResultWarning, topicsToWarnOf, warnAfterAdding }
}

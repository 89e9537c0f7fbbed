/*
 * Keeps one author record that loads, refreshes and follow settings all work on. Follow changes go
 * through the record's change(), which receives the new settings together with the request that
 * saves them. Store events keep the record current: changed books invalidate it, and a new status
 * is written into the author's book list directly.
 */
import type { Ref } from 'vue'
import type { Author, Id } from '@contract/records'
import { call } from '@/core/call'
import { booksChanged, workStatusChanged } from '@/stores/events'
import { useLibraryStore } from '@/stores/library'
import { serverRecord } from '@/stores/serverRecord'
import { useUiStore } from '@/stores/ui'

/** Loads an author, and lets the reader follow them. */
export function useAuthor(id: Id) {
  const ui = useUiStore()
  const library = useLibraryStore()
  const params = { id }
  const { value: author, failed, load: fetchAuthor, change, invalidate } = serverRecord(
    () => call('GET /authors/:id', { params }), { refresh: loadOrThrow },
  )
  // Refreshes run through here as well, so statuses that are still pending are put back over each
  // fetched answer.
  async function loadOrThrow(): Promise<void> {
    await fetchAuthor()
    library.reapplyPendingStatuses()
  }
  const load = () => loadOrThrow().catch(ui.apiError)

  booksChanged.on(invalidate)
  workStatusChanged.on(({ workId, status }) => {
    if (!author.value) return
    // Builds a new list and a new author instead of changing the loaded objects. Other books keep
    // their identity.
    const books = author.value.books.map(book => book.id === workId ? { ...book, myStatus: status } : book)
    author.value = { ...author.value, books }
  })

  const sendSettings = (settings: FollowSettings) =>
    change(settings, () => call('PUT /authors/:id/follow', { params, body: settings }))
  return { author, failed, loadOrThrow, load, ...useFollowing(author, sendSettings) }
}

type FollowSettings = Pick<Author, 'following' | 'notify'>

function useFollowing(
  author: Readonly<Ref<Author | null>>, sendSettings: (settings: FollowSettings) => Promise<unknown>,
) {
  const ui = useUiStore()

  // Errors end here as a toast, so the toggles' promises don't reject when saving fails.
  async function saveSettings(settings: FollowSettings) {
    // Must be read before sending, because change() may show the new settings at once. Afterwards
    // it would be impossible to tell whether alerts were just turned on.
    const hadAlerts = author.value?.notify
    try {
      await sendSettings(settings)
      const savedAuthor = author.value
      const wereAlertsTurnedOn = savedAuthor?.notify && !hadAlerts
      if (wereAlertsTurnedOn) ui.toast('find.author.notifyOnToast', 'info', { name: savedAuthor.name })
    } catch (error) {
      ui.apiError(error)
    }
  }

  /** Follows or unfollows the author. Unfollowing also turns off alerts. */
  function toggleFollowing() {
    const { following = false, notify = false } = author.value ?? {}
    const willFollow = !following
    // With both settings on, this sends false for both. Following again starts with alerts off.
    return saveSettings({ following: willFollow, notify: willFollow && notify })
  }

  /** Turns alerts on or off. Turning them on also follows the author. */
  function toggleAlerts() {
    const { following = false, notify = false } = author.value ?? {}
    const willNotify = !notify
    // Turning alerts off leaves following as it was.
    return saveSettings({ following: following || willNotify, notify: willNotify })
  }

  return { toggleFollowing, toggleAlerts }
}

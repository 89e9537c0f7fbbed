/*
 * Checks who hears about changes to a book that is part of a shared read. Four readers get a fake
 * event stream that records their name, and then one book goes through progress, a finish, a
 * reread and a removal. Members and invited readers must be notified after each step, but not
 * someone who has left.
 */
import { expect, test, vi } from 'vitest'
import { readMembers } from '../db/schema'
import type { LiveEvent } from '../live'
import { addBook, addBuddyRead, addWork, setClock, useServer } from '../testing'

const server = useServer()
const localDate = '2025-03-10'

test('notifies the members of a shared read of progress, a finish, a reread and a removal', async () => {
  setClock(`${localDate}T20:00:00Z`)
  const ada = await server.reader('ada')
  const bo = await server.reader('bo')
  const cy = await server.reader('cy')
  const eve = await server.reader('eve')
  const workId = await addWork(server.db, 'Emma', { pages: 100 })
  const readId = await addBuddyRead(server.db, { workId, readers: [ada, bo] })
  await server.db.insert(readMembers).values([
    { readId, userId: cy.id, status: 'invited' }, { readId, userId: eve.id, status: 'left' },
  ])

  const notified: string[] = []
  for (const { id, username } of [ada, bo, cy, eve]) {
    const send = (event: LiveEvent) => {
      // Other events, or those of other reads, must not count.
      if (event.kind === 'update' && event.groupReadId === readId) notified.push(username)
    }
    server.services.eventStreams.add({ readerId: id, sessionId: '', send, end: () => {} })
  }
  const expectNotifications = async (change: () => Promise<unknown>) => {
    // Forgets the names of the previous step, which would otherwise satisfy the check at once or
    // show up as duplicates.
    notified.length = 0
    await change()
    // Events may arrive after the response, so the check is repeated until it passes. Ada is
    // notified as well, although she made the change herself.
    await vi.waitFor(() => expect(notified.sort()).toEqual(['ada', 'bo', 'cy']))
  }

  const id = await addBook(server.db, ada, { workId, status: 'reading' })
  await expectNotifications(() => ada.post(`/library/${id}/progress`, { page: 20, minutes: 0, localDate }))
  await expectNotifications(() => ada.patch(`/library/${id}`, { status: 'read', localDate }))
  await expectNotifications(() => ada.post(`/library/${id}/reread`))
  // Removes the finished reading, not the reread that was started from it.
  await expectNotifications(() => ada.delete(`/library/${id}`))
})

// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import type { DiscoverPage, Invitation, SocialOverview } from '@contract/records'
import { trackLaunch } from '@/core/launchLoads'
import { fakeServer } from '@/testing/fakeServer'
import { dayKey } from '@/utils/dates/days'
import { useDiscoverStore } from './discover'
import { readerChanged } from './events'
import { useSocialStore } from './social'
import { useUiStore } from './ui'

const today = dayKey()
const overviewCall = `GET /social/overview?today=${today}`
const emma = { kind: 'buddy', groupReadId: 'emma' } as Invitation
const dracula = { kind: 'buddy', groupReadId: 'dracula' } as Invitation
/**
 * Holds only the fields that these tests need, hence the cast. The reads differ in kind, in
 * `finished` and in whether the reader takes part, so that the choice for home can be checked.
 */
const overview = (...invitations: Invitation[]) => ({
  invitations,
  recommendations: [{ id: 'tip' }],
  reads: [
    { id: 'emma', kind: 'buddy', finished: true, partners: [{ id: 'ines' }], readers: [{ me: true }] },
    { id: 'faust', kind: 'club', readers: [{ me: false }] },
    { id: 'oz', kind: 'club', finished: true, readers: [{ me: true }] },
    { id: 'ivanhoe', kind: 'buddy', readers: [{ me: true }] },
  ],
}) as unknown as SocialOverview

async function openStore(...invitations: Invitation[]) {
  const server = fakeServer({ [overviewCall]: overview(...invitations) })
  const social = useSocialStore()
  await social.load()
  // From here on, an overview request stays open until the test answers or drops it, or sets the
  // rule again. That lets each test choose the order of responses.
  delete server.rules[overviewCall]
  // Pairs the listed invitations with the separate count, so that each check also shows whether
  // the two agree.
  const openInvitations = () => [social.overview?.invitations.map(({ groupReadId }) => groupReadId), social.invites]
  return { server, social, openInvitations }
}

beforeEach(async () => {
  setActivePinia(createPinia())
  // The launch promise is already settled, and the flush lets its callbacks run before the test
  // begins.
  trackLaunch(Promise.resolve())
  await flushPromises()
})

test('home shows the reader\'s first unfinished shared read of each kind until the reader changes', async () => {
  const { social, openInvitations } = await openStore(emma)
  // For the buddy read, the finished 'emma' is passed over for 'ivanhoe'. Among the club reads,
  // 'faust' is passed over because the reader doesn't take part, which leaves 'oz'.
  expect([social.homeBuddy?.id, social.homeReadAlong?.id]).toEqual(['ivanhoe', 'oz'])
  expect(openInvitations()).toEqual([['emma'], 1])
  await readerChanged.trigger()
  expect([social.overview, social.invites, social.homeBuddy]).toEqual([null, 0, null])
})

test('if several loads overlap, the response to the latest successful one wins', async () => {
  const { server, social, openInvitations } = await openStore()
  const [first, second, third] = [social.load(), social.load(), social.load()]
  // Taken from the end, because `openStore` has already loaded the overview once.
  const [firstCall, secondCall, thirdCall] = server.calls.slice(-3)
  // The newest load fails first, so the second becomes the latest successful one. The first
  // answers last and also lists 'dracula', which would show up if an older response could
  // overwrite a newer one.
  thirdCall?.dropConnection()
  await expect(third).rejects.toMatchObject({ code: 'offline' })
  secondCall?.answer(overview(emma))
  await second
  firstCall?.answer(overview(emma, dracula))
  await first
  expect([openInvitations(), social.loading]).toEqual([[['emma'], 1], false])
})

test('shows invitations again if answering them fails', async () => {
  const { server, social, openInvitations } = await openStore(emma, dracula)
  const answers = [social.answer(emma, true), social.answer(dracula, false)]
  // Both invitations disappear before the server has responded to either answer.
  expect(openInvitations()).toEqual([[], 0])
  server.call(`POST /social/reads/emma/accept?today=${today}`).refuse('not_found', 404)
  await answers[0]
  server.call('POST /social/reads/dracula/decline').dropConnection()
  await answers[1]
  // Both are back in their former order, although they failed one after the other. The awaited
  // answers don't reject: the errors reach the reader as toasts.
  expect(openInvitations()).toEqual([['emma', 'dracula'], 2])
  expect(useUiStore().toasts.map(({ key }) => key)).toEqual(['errors.not_found', 'errors.offline'])
})

test('a stale overview doesn\'t bring back an answered invitation', async () => {
  const { server, social, openInvitations } = await openStore(emma, dracula)
  void social.load()
  // Keeps hold of the request sent before the answer, since the same call is looked up again below
  // for the reload.
  const older = server.call(overviewCall)
  const answering = social.answer(emma, true)
  server.call(`POST /social/reads/emma/accept?today=${today}`).answer()
  // Lets the accepted answer go on to its own reload of the overview, which is then dropped. That
  // failure shows no toast.
  await flushPromises()
  server.call(overviewCall).dropConnection()
  await answering
  older.answer(overview(emma, dracula))
  await flushPromises()
  expect(openInvitations(), 'the stale overview is loaded again').toEqual([['dracula'], 1])
  expect(useUiStore().toasts).toEqual([])

  // The reader has been invited again.
  server.rules[overviewCall] = overview(emma)
  await social.load()
  expect(openInvitations()).toEqual([['emma'], 1])
})

// An acceptance goes to the shared read if there is one, else to the club. A refusal goes to the
// club if there is one, else to the shared read. So with both 'oz' and 'wizards' set, accepting
// concerns the read and refusing the club.
test.each([
  [{ kind: 'club', groupReadId: 'oz', clubId: 'wizards' }, true, `reads/oz/accept?today=${today}`],
  [{ kind: 'club', groupReadId: 'oz', clubId: 'wizards' }, false, 'clubs/wizards/leave'],
  [{ kind: 'club', groupReadId: 'oz', clubId: null }, false, 'reads/oz/decline'],
  [{ kind: 'club', groupReadId: null, clubId: 'wizards' }, true, `clubs/wizards/join?today=${today}`],
  [{ kind: 'club', groupReadId: null, clubId: 'wizards' }, false, `clubs/wizards/leave?today=${today}`],
])('the answer to %j (accepted: %s) is sent to %s', async (invitation, accept, path) => {
  const server = fakeServer()
  // Not awaited, because the server never answers here. The request must therefore be sent before
  // `answer` first yields.
  void useSocialStore().answer(invitation as Invitation, accept)
  expect(server.names()).toEqual([`POST /social/${path}`])
})

test('a recommendation reappears with the next overview if dismissing it failed', async () => {
  const { server, social } = await openStore()
  const dismissing = social.dismissRecommendation('tip')
  server.call('POST /social/recommendations/tip/dismiss').refuse('internal', 500)
  await dismissing
  // Unlike an invitation, the recommendation stays hidden after the failure, and only the toast
  // tells of it.
  expect(social.overview?.recommendations).toEqual([])
  expect(useUiStore().toasts.map(({ key }) => key)).toEqual(['errors.internal'])
  server.rules[overviewCall] = overview()
  await social.load()
  expect(social.overview?.recommendations).toHaveLength(1)
})

test('ignores a count of invitations that was requested before an answer', async () => {
  const { server, social } = await openStore(emma)
  // This count is requested while 'emma' is still open, so its answer of 1 is out of date once the
  // invitation is declined. Applying it would raise the count from 0 again.
  const counting = social.loadInvites()
  void social.answer(emma, false)
  server.call('GET /social/invitations/count').answer({ count: 1 })
  await counting
  expect(social.invites).toBe(0)
})

test('removes a blocked person everywhere, even if reloading the overview fails', async () => {
  const { server, social } = await openStore(emma)
  server.rules['GET /social/friends'] = [{ person: { id: 'emma' }, reading: null }]
  await social.loadFriends()
  const discover = useDiscoverStore()
  // Filled by hand, so that the last check can show that blocking empties another store, too.
  discover.pages[''] = { friends: [{}] } as unknown as DiscoverPage
  const blocking = social.block('emma')
  expect(server.call('POST /me/blocks').body).toEqual({ userId: 'emma' })
  server.call('POST /me/blocks').answer()
  // The overview is requested again only after the block has succeeded, so that request must be
  // given time to go out before it can be dropped.
  await flushPromises()
  server.call(overviewCall).dropConnection()
  await blocking
  // With the reload dropped, the overview is null instead of falling back to the old one, which
  // might still show the blocked person.
  expect([social.friends, social.overview, discover.pages]).toEqual([null, null, {}])
})

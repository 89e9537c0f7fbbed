// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { effectScope } from 'vue'
import { call } from '@/core/call'
import { fakeServer } from '@/testing/fakeServer'
import { useChosenFriendIds, useFriends } from './useFriends'
import { useSocialAction } from './useSocialAction'

// Follows the whole chain: the refused invitation makes `useSocialAction` load the friends again,
// and the new list makes `useChosenFriendIds` drop "bo".
test('a person who is no longer a friend is removed from the friend list and from the chosen friends', async () => {
  setActivePinia(createPinia())
  const friend = (id: string) => ({ person: { id } })
  const server = fakeServer({ 'GET /social/friends': [friend('bo'), friend('cy')] })
  await effectScope().run(async () => {
    const { friends } = useFriends()
    const chosen = useChosenFriendIds()
    const { run } = useSocialAction(() =>
      call('POST /social/clubs/:id/invite', { params: { id: 'owls' }, body: { userIds: chosen.value } }))
    // The first list must be in before friends are chosen, so that the later change comes from the
    // second list.
    await flushPromises()
    chosen.value = ['cy', 'bo']

    // Has to change before the refusal, because the refusal itself triggers the new request.
    server.rules['GET /social/friends'] = [friend('cy')]
    // Not awaited yet: the action can't end until the server has answered.
    const inviting = run()
    server.call('POST /social/clubs/owls/invite').refuse('not_friends', 403)
    await inviting
    await flushPromises()
    expect([friends.value, chosen.value]).toEqual([[friend('cy')], ['cy']])
  })
})

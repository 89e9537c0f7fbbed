import { expect, test } from 'vitest'
import type { GroupRead } from '@contract/records'
import { needsStopChoice } from './sharedReads'

test('only the last participant of a buddy read must choose whether to read on alone', () => {
  const me = { me: true }
  const read = (card: object, members: object[] = []) => ({
    myStatus: 'joined', members, card: { kind: 'buddy', finished: false, stopped: [{}], readers: [me], ...card },
  }) as unknown as GroupRead

  expect(needsStopChoice(read({}))).toBe(true)
  expect([
    read({ stopped: [] }), read({ kind: 'club' }), read({ finished: true }), read({ readers: [me, { me: false }] }),
    read({}, [{ status: 'invited' }]),
  ].some(needsStopChoice)).toBe(false)
})

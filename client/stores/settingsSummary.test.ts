import { expect, test } from 'vitest'
import { abandonPendingCalls } from '@/core/api'
import { fakeServer, settled } from '@/testing/fakeServer'
import { readerChanged } from './channel'
import { needWarningWishes, settingsSummary } from './settingsSummary'

test('each reader is asked for, also when the one before has left without an answer', async () => {
  const server = fakeServer()
  needWarningWishes()
  abandonPendingCalls()
  await readerChanged.trigger()
  for (const call of server.calls) call.answer({ display: 'never', warnOnAdd: true, markInSearch: true })
  await settled()
  needWarningWishes()
  server.calls[1]?.answer({ display: 'always', warnOnAdd: true, markInSearch: true })
  await settled()
  expect(settingsSummary.warnDisplay).toBe('always')
})

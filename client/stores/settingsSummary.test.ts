/*
 * Checks that a late answer to an abandoned request neither fills the settings summary nor blocks
 * the next reader's own request.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { abandonPendingCalls } from '@/core/api'
import { fakeServer } from '@/testing/fakeServer'
import { readerChanged } from './events'
import { loadWarningPrefsOnce, settingsSummary } from './settingsSummary'

test('loads the next reader\'s settings even if the previous request is pending', async () => {
  const server = fakeServer()
  loadWarningPrefsOnce()
  abandonPendingCalls()
  await readerChanged.trigger()
  for (const call of server.calls) call.answer({ display: 'never', warnOnAdd: true, markInSearch: true })
  await flushPromises()
  loadWarningPrefsOnce()
  // This second call exists only if the reader change reset the loading flag and the 'never' above
  // was ignored.
  server.calls[1]?.answer({ display: 'always', warnOnAdd: true, markInSearch: true })
  await flushPromises()
  expect(settingsSummary.warnDisplay).toBe('always')
})

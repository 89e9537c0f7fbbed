// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import type { ImportJob } from '@contract/records'
import { translator } from '@/i18n'
import { fakeServer, settled } from '@/testing/fakeServer'
import HomeImportRow from './HomeImportRow.vue'

const waiting: ImportJob = {
  id: '1', source: 'goodreads', status: 'retrying', total: 250, pending: 0, retrying: 250, found: 0, review: 0, missing: 0,
  nextAttemptAt: null,
}

// Each case gives the server's answer and the first number expected in the row. In the second
// case, 3 found and 1 in review make 4, which is also 250 - 246; null stands for a text without
// digits.
test.each([
  ['waits', [waiting], '250'],
  ['was found since', [{ ...waiting, found: 3, review: 1, retrying: 246 }], '4'],
  ['is unknown for good', [{ ...waiting, status: 'ready', retrying: 0, missing: 250 }], null],
  ['is on the shelf', [], null],
])('home tells of an import what %s', async (_, jobs, count) => {
  await translator.setLocale('en')
  fakeServer({ 'GET /imports': jobs })
  const row = mount(HomeImportRow, { global: { plugins: [createPinia()], stubs: { RouterLink: { template: '<a><slot /></a>' } } } })
  await settled()
  // Only the first run of digits counts, so the wording around it may change freely.
  expect(/\d+/.exec(row.text())?.[0] ?? null).toBe(count)
})

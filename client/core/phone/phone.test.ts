// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest'
import { scanBarcode } from './barcodes'
import { cancelReadingReminders, onReminderTap, requestNotificationPermission, scheduleReadingReminders } from './reminders'
import { nativeShareFile, shareLink } from './sharing'

interface Notification {
  id: number
  schedule: { at: Date }
  extra: { path: string }
}

/**
 * Mock factories run before the file's other code, so the state they share is hoisted too. Only
 * `isNative` is reset between tests; permission, pending reminders and recorded shares carry over,
 * so the order of tests matters.
 */
const phone = vi.hoisted(() => ({
  isNative: true,
  permission: 'granted',
  pending: new Map<number, { at: Date, path: string }>(),
  tap: (_: object) => {},
  scan: async (): Promise<object> => ({}),
  share: vi.fn(async (_: object) => {}),
}))

vi.mock('@/core/platform', () => ({ isNative: () => phone.isNative }))
vi.mock('@capacitor/share', () => ({ Share: phone }))
// The returned URI joins path and data, so that one string shows both the cleaned file name and
// the encoded content.
vi.mock('@capacitor/filesystem', () => ({
  Directory: { Cache: 'cache' },
  Filesystem: { writeFile: async ({ path, data }: { path: string, data: string }) => ({ uri: `${path}:${data}` }) },
}))
// Keeps the plugin's real enums, which `scanBarcode` reads for its options, and replaces only the
// scanner. The arrow function looks up `phone.scan` at each call, so a test can swap it.
vi.mock('@capacitor/barcode-scanner', async load => ({
  ...await load<object>(),
  CapacitorBarcodeScanner: { scanBarcode: () => phone.scan() },
}))
vi.mock('@capacitor/local-notifications', () => ({
  LocalNotifications: {
    checkPermissions: async () => ({ display: phone.permission }),
    // The assignment also stores the answer, so later permission checks see `granted`.
    requestPermissions: async () => ({ display: phone.permission = 'granted' }),
    // Keyed by id, as scheduling the same reminder again replaces its entry.
    schedule: async ({ notifications }: { notifications: Notification[] }) => {
      for (const { id, schedule, extra } of notifications) phone.pending.set(id, { at: schedule.at, path: extra.path })
    },
    cancel: async ({ notifications }: { notifications: Notification[] }) => {
      for (const { id } of notifications) phone.pending.delete(id)
    },
    removeDeliveredNotificationsById: async () => {},
    addListener: async (_: string, listener: typeof phone.tap) => { phone.tap = listener },
  },
}))

beforeEach(() => { phone.isNative = true })

const userBookId = '0b0e6c9e-4a53-4a4e-9b1e-0123456789ab'
/**
 * With `now` at 0, the expected times are just the minutes in milliseconds: 30 minutes is `new
 * Date(1_800_000)`.
 */
const reminder = { title: 'Still reading?', body: '', userBookId, now: 0 }
const path = `/reading/${userBookId}/session`

test('reminders appear after 30, 60 and 120 minutes unless they are cancelled', async () => {
  await scheduleReadingReminders(reminder)
  expect([...phone.pending]).toEqual([[7301, 30], [7302, 60], [7303, 120]].map(([id, minutes = 0]) =>
    [id, { at: new Date(minutes * 60_000), path }]))

  // Both calls start without waiting for each other. The queue makes the cancellation run after
  // the scheduling; otherwise reminders could be added after they were cancelled.
  await Promise.all([scheduleReadingReminders(reminder), cancelReadingReminders()])
  expect(phone.pending.size).toBe(0)
})

test('scheduling reminders doesn\'t ask for permission', async () => {
  // A state that starts with `prompt` still lets the app ask. Scheduling only checks it and stops,
  // while the explicit request below turns it into `granted`.
  phone.permission = 'prompt'
  await scheduleReadingReminders(reminder)
  expect(phone.pending.size).toBe(0)
  expect(await requestNotificationPermission()).toBe(true)
})

test('tapping a reminder opens only paths of sessions', async () => {
  const open = vi.fn()
  await onReminderTap(open)
  // Missing data and a missing path are ignored. The pattern is anchored at both ends, so even a
  // trailing slash is refused.
  for (const extra of [undefined, {}, { path: '/settings' }, { path: `${path}/` }, { path }]) {
    phone.tap({ notification: { extra } })
  }
  expect(open.mock.calls).toEqual([[path]])
})

test.each([
  { condition: 'a barcode was found', scan: async () => ({ ScanResult: '9780141439587' }), result: '9780141439587' },
  { condition: 'no barcode was found', scan: async () => ({ ScanResult: '' }), result: null },
  {
    condition: 'the reader cancels it',
    // The capital C needs the case-insensitive match in `scanBarcode`.
    scan: async () => { throw new Error('Couldn\'t scan because the process was Cancelled.') },
    result: null,
  },
  { condition: 'the phone has no scanner', scan: async () => { throw new Error('No scanner') }, result: 'unsupported' },
])('scanning returns $result if $condition', async ({ scan, result }) => {
  phone.scan = scan
  expect(await scanBarcode({ instructions: '', cancel: '' })).toBe(result)
})

test('replaces characters that phones may not allow in names of shared images', async () => {
  const share = (name: string) => nativeShareFile(new Blob(['Ruvo']), name, 'My year')
  // `ë`, `/`, `é` and the space each become an underscore, hence four in a row. An empty name
  // falls back to `ruvo.png`.
  expect([await share('ruvo-Zoë/é 1.png'), await share('')]).toEqual(['shared', 'shared'])
  expect(phone.share.mock.calls.map(([content]) => content)).toMatchObject([
    { title: 'My year', files: ['share/ruvo-Zo____1.png:UnV2bw=='] },
    { files: ['share/ruvo.png:UnV2bw=='] },
  ])

  // On the phone, `openShareSheet` turns every rejection into `cancelled`, whatever its message.
  phone.share.mockRejectedValueOnce(new Error('Share canceled'))
  expect(await share('ruvo.png')).toBe('cancelled')
})

test('browsers have neither the phone\'s share sheet nor its scanner', async () => {
  phone.isNative = false
  // Null, unlike `unavailable`, leaves it to the caller to share the image in another way.
  expect(await nativeShareFile(new Blob(), 'ruvo.png', '')).toBeNull()
  expect(await scanBarcode({ instructions: '', cancel: '' })).toBe('unsupported')
  expect(await shareLink({ title: 'Emma', url: '/book/1' })).toBe('unavailable')
})

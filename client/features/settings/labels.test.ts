/*
 * Checks how user agents become session names and feedback details, and how times become days.
 * Both user agent functions run on the same samples, since they share the browser parser but find
 * the system in different ways.
 */
import { expect, test } from 'vitest'
import { deviceDetails } from './feedback/deviceDetails'
import { daysSince, deviceLabel } from './labels'

/**
 * The samples cover overlapping words: Android with Linux, Edge with Chrome and Safari, and iPhone
 * with Mac OS X.
 */
const agents = {
  androidChrome: 'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 Chrome/120.0.0.0 Mobile Safari/537.36',
  windowsEdge: 'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 Chrome/120.0.0.0 Safari/537.36 Edg/121.0.1',
  iPhone: 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_2 like Mac OS X) AppleWebKit/605.1.15 Version/17.2 Safari/604.1',
  onlyLinux: 'curl on Linux',
  nothing: ' ',
}

// Safari gets 604 because the number after `Safari/` is read, not the one after `Version/`.
// Without a known browser the device is empty, which leaves the bare separator.
test.each<[keyof typeof agents, string, string]>([
  ['androidChrome', 'Chrome on Android', 'Android 14 · Chrome 120'],
  ['windowsEdge', 'Edge on Windows', 'Windows · Edge 121'],
  ['iPhone', 'Safari on iPhone', 'iOS 17.2 · Safari 604'],
  ['onlyLinux', 'Linux', 'Linux · '],
  ['nothing', '', ' · '],
])('the user agent %s is named "%s", and "%s" in a feedback report', (agent, label, details) => {
  expect(deviceLabel(agents[agent], 'on')).toBe(label)
  const { os, device } = deviceDetails(agents[agent], 'abc1234')
  expect(`${os} · ${device}`).toBe(details)
})

test('counts full periods of 24 hours as days, and future times as 0', () => {
  const now = Date.parse('2026-03-10T12:00:00Z')
  // These are 23 and 25 hours before `now` and 24 hours after it; the last gives -1, which is
  // raised to 0.
  const times = ['2026-03-09T13:00:00Z', '2026-03-09T11:00:00Z', '2026-03-11T12:00:00Z']
  expect(times.map(time => daysSince(time, now))).toEqual([0, 1, 0])
})
